/*
 * Drives the OAuth setup client against a started deployment, once for each entry of `runtimes`.
 * One run refuses, saves, changes and clears the Google client, then does the same in short for
 * Microsoft, so later steps rest on what earlier ones stored. A second table tries the tenant
 * check alone.
 */
import { expect, it } from 'vitest'
import { startDeployment } from '@shared/testing/startDeployment'
import { signInTo } from '../../session/testing/signIn'
import { runtimes } from '../testing/runtimes'
import { createOAuthSetupClient, isDirectoryTenantId } from './oauthSetupClient'

const ADMINISTRATOR = 3

it.each(runtimes)('introduces the deployment to Google and Microsoft %s', async (_, connect) => {
  const deployment = await startDeployment()
  const client = createOAuthSetupClient(connect(signInTo(deployment, ADMINISTRATOR).session))
  const change = { client_id: 'new', client_secret: 's', acknowledge_reconnect: true }
  const callback = `${deployment.origin}/v1/integrations/google/callback`

  const before = await client.getGoogleOAuthSetup()
  // Without `acknowledge_reconnect` the save is rejected with 409; the same `before` then serves
  // the acknowledged attempt.
  await expect(client.saveGoogleOAuthSetup({ client_id: 'new' }, before)).rejects.toMatchObject({
    httpStatus: 409,
  })
  const saved = await client.saveGoogleOAuthSetup(change, before)
  expect(saved).toMatchObject({ redirect_uri: callback })
  // A function, because it has to look up the latest PUT anew after each save.
  const lastBody = () => deployment.traffic.to('PUT', '/v1/admin/google-oauth').at(-1)?.body
  const off = { client_id: 'new', enabled: false }
  await client.saveGoogleOAuthSetup(off, { redirect_uri: 'https://other.example/back' })
  expect(lastBody()).toEqual({ ...off, redirect_uri: 'https://other.example/back' })
  // A `callback_uri` in the setup means that the change goes out as it is, with no `redirect_uri`
  // added.
  await client.saveGoogleOAuthSetup(off, { callback_uri: callback })
  expect(lastBody()).toEqual(off)
  await client.clearGoogleOAuthSetup()
  expect(await client.getGoogleOAuthSetup()).toMatchObject({ configured: false })

  const common = { ...change, tenant: 'common', graph_base_url: null }
  const managed = { callback_uri: callback }
  expect(await client.saveMicrosoftOAuthSetup(common, managed)).toMatchObject({
    redirect_uri: null,
    tenant_is_directory_id: false,
  })
  await client.clearMicrosoftOAuthSetup()
  expect(await client.getMicrosoftOAuthSetup()).toMatchObject({ configured: false })
})

// Spaces around the value are trimmed off, but the hyphens are required.
it.each([
  [' 3F2504E0-4F89-11D3-9A0C-0305E82C3301 ', true],
  ['3F2504E04F8911D39A0C0305E82C3301', false],
  ['common', false],
  ['', false],
])('tells whether %j names a tenant', (value, expected) => {
  expect(isDirectoryTenantId(value)).toBe(expected)
})
