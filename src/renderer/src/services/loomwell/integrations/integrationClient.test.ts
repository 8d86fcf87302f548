/*
 * Runs the integration client and the application client against one started deployment that all
 * the tests share. Several tests run once per entry in `runtimes`, so they disconnect or delete
 * what they added before the next run looks at the same lists. `deployment.providers` plays the
 * part of the outside service where a person makes a choice, and `deployment.faults` plants
 * answers that the deployment would not give by itself.
 */
import { expect, it } from 'vitest'
import { startDeployment } from '@shared/testing/startDeployment'
import { connectAsPage, signInTo } from '../../session/testing/signIn'
import { connectAsWindow, runtimes } from '../testing/runtimes'
import { createAppBlueprintClient } from './appBlueprints'
import { createIntegrationClient } from './integrationClient'

const ADMINISTRATOR = 3

/**
 * Awaited once while the module loads, so the tests below get the same instance and can meet what
 * an earlier one left in it.
 */
const deployment = await startDeployment()

it.each(runtimes)('connects a person to other services %s', async (_, connect) => {
  const client = createIntegrationClient(connect(signInTo(deployment).session))
  // Were the app missing from the list, `github` would be undefined and the next expectation would
  // fail, so presence is checked too.
  const [github] = (await client.listManagedMcpApps()).filter(({ app_key }) => app_key === 'github')
  expect(github).toMatchObject({ connection: null })
  expect(await client.connectManagedMcpApp('notion')).toMatchObject({
    connection: { auth_required: true },
  })
  await client.configureManagedGithubMcpToken('token')
  // Both go back to having no connection, because the run for the next runtime again expects
  // `connection: null` for github.
  for (const appKey of ['notion', 'github']) await client.disconnectManagedMcpApp(appKey)

  const { id } = await client.createMcpConnection({
    label: 'Lamps',
    transport: 'sse',
    url: 'https://lamps.example/mcp',
    bearer_token_env_var: null,
    headers: { 'x-api-key': 'k' },
    enabled: true,
  })
  // Sends `enabled` alone. The header name given at creation is still listed afterwards, so an
  // update leaves out-of-payload fields as they were; the value `k` is not part of the answer.
  expect(await client.updateMcpConnection(id, { enabled: false })).toMatchObject({
    header_keys: ['x-api-key'],
    enabled: false,
  })
  await client.deleteMcpConnection(id)
  expect((await client.listMcpConnections()).map((each) => each.id)).not.toContain(id)

  const [app] = await client.listWorkspaceApps()
  expect(await client.toggleWorkspaceApp(app?.blueprint_id ?? '', false)).toMatchObject({
    enabled: false,
  })
})

it.each(runtimes)('claims an account once the person has chosen it %s', async (_, connect) => {
  const client = createIntegrationClient(connect(signInTo(deployment).session))
  const { claim_id, url } = await client.createGoogleIntegrationAuthUrl()
  // Claiming before the choice must give exactly 404, since `claimAccount` takes that status as
  // "not yet" and polls on, while any other failure ends its loop.
  await expect(client.claimGoogleIntegration(claim_id)).rejects.toMatchObject({ httpStatus: 404 })
  deployment.providers.decide(url, { email: 'maria@northlight.example' })
  const connected = { connected: true, email: 'maria@northlight.example' }
  // The same `claim_id` that failed two steps earlier now succeeds, so an early attempt does not
  // use the claim up.
  expect(await client.claimGoogleIntegration(claim_id)).toMatchObject(connected)
  expect(await client.getIntegrationSettingsStatus()).toMatchObject({ google: connected })
  // Only Google was connected in this test, so the Microsoft call also shows that disconnecting an
  // account not connected here does not fail.
  await client.disconnectGoogleIntegration()
  await client.disconnectMicrosoftIntegration()
  expect(await client.getIntegrationSettingsStatus()).toMatchObject({
    google: { connected: false },
  })
})

it('connects whom a link or a page brings back', async () => {
  const client = createIntegrationClient(connectAsPage(signInTo(deployment).session))
  const account = { email: 'maria@northlight.example' }
  // Begun at the provider directly, because the client has no method that asks for a Microsoft
  // address; the `id` serves as the claim.
  const atMicrosoft = await deployment.providers.begin('Microsoft')
  deployment.providers.decide(atMicrosoft.url, account)
  const connected = { connected: true, ...account }
  expect(await client.claimMicrosoftIntegration(atMicrosoft.id)).toMatchObject(connected)

  const atGoogle = await deployment.providers.begin('Google')
  const { code, state } = deployment.providers.decide(atGoogle.url, account)
  // The exchange returns its answer unchecked, so the result is read from the settings status
  // instead.
  await client.exchangeGoogleIntegrationCode(code, state)
  expect(await client.getIntegrationSettingsStatus()).toMatchObject({ google: connected })
})

it('checks tool servers everywhere, and signs in to them in the program alone', async () => {
  const { session } = signInTo(deployment)
  const inProgram = createIntegrationClient(connectAsWindow(session))
  const { id } = await inProgram.createMcpConnection({
    label: 'Lamps',
    transport: 'sse',
    url: 'https://lamps.example',
    bearer_token_env_var: null,
    enabled: true,
  })
  expect(await inProgram.recheckMcpConnection(id)).toMatchObject({ last_error: null })
  // Shares the session with `inProgram`, which is why it can recheck a server that the other
  // client created.
  const onWeb = createIntegrationClient(connectAsPage(session))
  expect(await onWeb.recheckMcpConnection(id)).toMatchObject({ last_error: null })
  await expect(onWeb.connectMcpDesktop(id)).rejects.toThrow('only available in the desktop app')
})

/**
 * Records the addresses it is sent to instead of navigating, so a test can read from `left` where
 * the client wanted to go.
 */
const pageAt = (origin: string) => {
  const left: string[] = []
  return { origin, assign: (url: string | URL) => void left.push(String(url)), left }
}

it.each(runtimes)('gives everybody an application %s', async (_, connect) => {
  const { session } = signInTo(deployment, ADMINISTRATOR)
  const client = createAppBlueprintClient(connect(session), pageAt('https://loomwell.example'))
  await client.upsertAppBlueprint({ app_key: 'lamps', label: 'Lamps', auth_mode: 'api_key' })
  expect(await client.setAppBlueprintKey('lamps', { api_key: 'k' })).toMatchObject({
    configured: true,
  })
  expect(await client.getAppBlueprintUsage('lamps')).toMatchObject({ distinct_user_count: 3 })
  await client.deleteAppBlueprint('lamps')
  // Compares the whole list, so a `lamps` left over from another runtime's run would break it; the
  // deletion above has to come first.
  expect((await client.listAppBlueprints()).map(({ app_key }) => app_key)).toEqual(['stock-list'])
  expect(await client.listSearchProviders()).toMatchObject([{ app_key: 'exa' }])
  expect(await client.listImageProviders()).toMatchObject([{ app_key: 'pexels' }])
})

it('leaves a web page to authorize an application, and comes back with a code', async () => {
  const { session } = signInTo(deployment, ADMINISTRATOR)
  const page = pageAt('https://loomwell.example')
  const client = createAppBlueprintClient(connectAsPage(session), page)
  expect(await client.startWorkspaceAppOAuthConnect('stock-list')).toBeNull()
  // The address recorded by `assign` is the one the provider decides on, which carries the code
  // and state back to the exchange below.
  const [left = ''] = page.left
  const { code, redirectUri, state } = deployment.providers.decide(left, {
    email: 'admin@northlight.example',
  })
  expect(redirectUri).toBe('https://loomwell.example/oauth/workspace-app/callback')
  expect(await client.exchangeWorkspaceAppOAuth(code, state)).toMatchObject({ configured: true })

  // The answer has the right shape, as `url` is text, but fails `isWebAddress`. The error comes
  // before `page.assign`, so `left` still holds just the one address from the first attempt.
  const answer = { status: 200, body: { url: 'javascript:alert(1)' } }
  deployment.faults.add({ answer })
  await expect(client.startWorkspaceAppOAuthConnect('stock-list')).rejects.toThrow('no web address')
  expect(page.left).toHaveLength(1)
})

it('offers no account that an older deployment does not know, and the other one as ever', async () => {
  const google = { connected: true }
  // Has no `microsoft` key at all, which makes the client fill in its own value with `configured:
  // false`.
  const answer = { status: 200, body: { google } }
  deployment.faults.add({ path: '/v1/integrations/status', answer })
  const client = createIntegrationClient(connectAsPage(signInTo(deployment).session))
  expect(await client.getIntegrationSettingsStatus()).toMatchObject({
    google,
    microsoft: { configured: false },
  })
})
