/*
 * Tries the webhook desk against a started deployment whose answers can be cut off or refused.
 * Desk, secrets and roster share one connection, so a key made through the desk shows up in the
 * secrets store and holds up leaving through the roster. The later tests follow what becomes of a
 * request whose answer is lost or refused, and when the next one counts as the same.
 */
import { startDeployment } from '@shared/testing/startDeployment'
import { expect, it } from 'vitest'
import { createInstanceRoster } from '@renderer/services/session/instanceRoster'
import { signInTo, testConnection } from '@renderer/services/session/testing/signIn'
import { webhookDeskOf } from './createWebhookDesk'
import { newSecretsOf } from './newSecrets'

async function begin() {
  const deployment = await startDeployment()
  const claims = deployment.data.workflows.of().find(({ title }) => title.includes('warranty'))
  const id = claims?.id ?? ''
  const roster = createInstanceRoster(undefined)
  const connection = testConnection(signInTo(deployment).session, { roster })
  const path = `/v1/workflows/${id}/webhook/keys`
  return {
    deployment,
    path,
    roster,
    versionId: claims?.versions.at(-1)?.id ?? '',
    desk: webhookDeskOf(connection, id),
    /** Another visit of the same page. */
    reopen: () => webhookDeskOf(connection, id),
    secrets: newSecretsOf(connection),
  }
}

it('keeps the secret of a new key until the person has it, whatever page they are on', async () => {
  const { desk, roster, secrets, versionId } = await begin()
  desk.type(' Shop ')
  // Not awaited on purpose: the desk registers the creation with the secrets before its first
  // pause, so the roster below already has something to wait for.
  void desk.createKey(versionId)
  // Nobody leaves while it is on its way.
  await expect(roster.readyToLeave('switch')).rejects.toThrow(/“Shop”/)
  expect(secrets.store.getState()).toEqual([{ label: 'Shop', secret: expect.any(String) }])
  secrets.dismiss()
  await roster.readyToLeave('switch')
})

it('makes no second key after a lost answer, and says that the secret went with it', async () => {
  const { deployment, desk, path, reopen, secrets, versionId } = await begin()
  deployment.faults.add({ path, cut: 'answer' })
  desk.type('Shop')
  await desk.createKey(versionId)
  expect(desk.store.getState().unsettled).toEqual({ label: 'Shop', versionId })

  // The unsettled key wins over what is typed, so this sends the same intent again. The answer
  // then names the key without its secret, which is what fills `lost`.
  await reopen().createKey(versionId)
  const [first, second] = deployment.traffic.to('POST', path)
  expect(second?.body).toEqual(first?.body)
  const { lost } = desk.store.getState()
  expect(lost?.label).toBe('Shop')
  expect(secrets.store.getState()).toEqual([])
  if (lost) await desk.revoke(lost)
  expect(desk.store.getState().lost).toBeNull()
})

it('makes another key once the one whose answer was lost was seen and revoked', async () => {
  const { deployment, desk, path, secrets, versionId } = await begin()
  deployment.faults.add({ path, cut: 'answer' })
  desk.type('Shop')
  await desk.createKey(versionId)
  const made = (await desk.api.keys()).find(({ label }) => label === 'Shop')
  // Revoking a key with the unsettled label settles the old intent. The label is still typed, so
  // the next call asks for a really new key and gets a secret.
  if (made) await desk.revoke(made)
  await desk.createKey(versionId)
  expect(secrets.store.getState()).toMatchObject([{ label: 'Shop' }])
})

it('lets a refused label be corrected', async () => {
  const { deployment, desk, path, secrets, versionId } = await begin()
  deployment.faults.add({ path, answer: { status: 422, body: { detail: 'Too odd' } } })
  desk.type('Shop%')
  await desk.createKey(versionId)
  // A refusal is a known outcome: nothing stays unsettled, and the text stays for correction.
  expect(desk.store.getState()).toMatchObject({ unsettled: null, label: 'Shop%' })
  desk.type('Shop')
  await desk.createKey(versionId)
  expect(secrets.store.getState()).toHaveLength(1)
})
