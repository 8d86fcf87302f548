/*
 * Takes one webhook through its life against a test deployment: the endpoint is provisioned, a key
 * is made, a plain POST with that key starts a run, and after the key is revoked the same POST is
 * refused. `send` keeps url, headers and body fixed, so only the state of the key differs between
 * the two calls.
 */
import { uniqueId } from '@shared/ids/uniqueId'
import { startDeployment } from '@shared/testing/startDeployment'
import { expect, it } from 'vitest'
import { connectAsPage, signInTo } from '../../session/testing/signIn'
import { createWorkflowWebhooksApi } from './webhooksApi'

it('lets another program start a workflow, until its key is revoked', async () => {
  const deployment = await startDeployment()
  const { session } = signInTo(deployment)
  const { runs } = deployment.data.workflowRuns
  const claims = deployment.data.workflows.of().find(({ title }) => title.includes('warranty'))
  const versionId = claims?.versions.at(-1)?.id ?? ''
  const api = createWorkflowWebhooksApi(connectAsPage(session), claims?.id ?? '')

  const url = api.urlOf(await api.provision(versionId, uniqueId()))
  // Kept in a variable because the repeated `createKey` below has to name the same operation.
  const operation = uniqueId()
  const { key, secret } = await api.createKey('Shop', versionId, operation)
  const headers = { 'X-API-KEY': secret ?? '', 'Content-Type': 'text/plain' }
  const send = () => fetch(url, { method: 'POST', headers, body: 'It flickers.' })
  expect((await send()).status).toBe(202)
  expect(runs.at(-1)).toMatchObject({ source_kind: 'webhook', input: { text: 'It flickers.' } })

  // Sent once more after a lost answer: no second key, and no second look at the secret.
  expect(await api.createKey('Shop', versionId, operation)).toMatchObject({
    key: { id: key.id },
    secret: null,
  })
  await api.revokeKey(key, uniqueId())
  expect((await send()).status).toBe(401)
  expect((await api.endpoint()).active_key_count).toBe(0)
  // A revoked key stays in the list: none is active, yet one is listed.
  expect(await api.keys()).toHaveLength(1)
})
