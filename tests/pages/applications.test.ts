/*
 * Drives the admin sections for web search, workspace applications and sign-in with Google or
 * Microsoft, from installing through storing a secret to removing. The tests look at the notice,
 * at the request that was sent and at the stored data, since a notice alone would not show what
 * reached the server. Faults often strike after a change has succeeded, where the page must still
 * say what is true. Several tests also look for a typed secret in places where it must not turn
 * up, or follow the keyboard focus when a button disappears.
 */
import { expect, it } from 'vitest'
import { button, notice, openSection } from './administrationSection'
import { freshWebSite } from './freshWebSite'

const site = freshWebSite()

it('gives a search provider its key, and says so although the list cannot be read again', async () => {
  const page = await openSection(site, 'web-search')
  await button(page, 'Install').click()
  await notice(page).getByText('Exa installed. Add the shared API key to finish').waitFor()
  await button(page, 'Set API key for Exa').click()
  // Typed without choosing a field, so the dialog has to have put the focus into it. The blanks
  // around the key must be gone from the request: ' key-7781 ' is sent as 'key-7781'.
  await page.keyboard.type(' key-7781 ')
  // The fault comes after the installation and lasts for many requests, until clear() below.
  // Whatever the page shows about the stored key cannot come from a new list.
  site.deployment.faults.add({
    path: '/v1/admin/search-providers',
    answer: { status: 500 },
    times: 99,
  })
  await page.keyboard.press('Enter')
  await notice(page).getByText('Shared credential saved for Exa.').waitFor()
  await page.getByText('Ready', { exact: true }).waitFor()
  const [request] = site.deployment.traffic.to('POST', '/v1/admin/apps/exa/key')
  expect(request?.body).toEqual({ api_key: 'key-7781' })
  // The dialog is closed by now, and the focus is back on the button that opened it.
  await expect(page.locator(':focus').getAttribute('aria-label')).resolves.toBe(
    'Set API key for Exa',
  )
  site.deployment.faults.clear()
  await button(page, 'Remove Exa').click()
  const dialog = page.getByRole('dialog', { name: 'Remove Exa' })
  await dialog.getByText('The stored credential is deleted').waitFor()
  await button(page, 'Cancel').click()
  await button(page, 'Remove Exa').click()
  await button(page, 'Remove').click()
  await notice(page).getByText('Exa removed.').waitFor()
})

it('leads the keyboard on from what a press has taken away, also from a question', async () => {
  const page = await openSection(site, 'workspace-apps')
  const focused = () => page.locator(':focus').getAttribute('aria-label')
  // The second pass starts from a bot that was set up by the first, so the way round has to work
  // from there as well.
  for (let time = 0; time < 2; time += 1) {
    await button(page, 'Remove Telegram').click()
    // A click on the heading can take the focus away from the buttons. The page must find the next
    // place for it even then.
    await page.getByRole('dialog').getByRole('heading').click()
    await button(page, 'Remove bot').click()
    await notice(page).getByText('Telegram Bot removed.').waitFor()
    // The pressed button is gone together with the bot, so the focus goes to the one that undoes
    // the removal. It may arrive after the notice, hence the poll.
    await expect.poll(focused).toBe('Install Telegram')
    await button(page, 'Install Telegram').click()
    await page.keyboard.type('7781:secret-token')
    await page.keyboard.press('Enter')
    await notice(page).getByText('Telegram Bot setup saved.').waitFor()
    await expect.poll(focused).toBe('Rotate Telegram token')
  }
})

it('leaves the address alone to which Google sends people, and asks before everybody is cut off', async () => {
  const { google } = site.deployment.data.oauth
  const redirect_uri = 'https://old.northlight.example/back'
  // Changes the stored object in place, before the page is opened and reads it.
  Object.assign(google, { redirect_uri })
  const page = await openSection(site, 'oauth-google')
  expect(await page.getByLabel('Google callback URL', { exact: true }).inputValue()).toBe(
    redirect_uri,
  )
  await button(page, 'Allow Google sign-in').click()
  await notice(page).getByText('Google sign-in disabled.').waitFor()
  // Read anew from the deployment, because saving may have put another object in place of the one
  // above. Switching off must not write another callback address along the way.
  expect(site.deployment.data.oauth.google).toMatchObject({ enabled: false, redirect_uri })

  await button(page, 'Edit').click()
  await page.getByLabel('Client ID').fill('new-client')
  // Leaves with half of the form filled in. The client ID has to be there on return, or the save
  // below would not ask for a confirmation.
  await page.getByRole('tab', { name: 'Workspace Apps' }).click()
  await button(page, 'Manage Google SSO').click()
  await page.getByLabel('Client secret').fill('key-7781')
  await button(page, 'Save').click()
  await notice(page).getByText('Tick the box below and save again to confirm.').waitFor()
  // The first save has only asked. The old client stays in force until the box is ticked.
  expect(site.deployment.data.oauth.google.client_id).toBe('northlight-google')
  await page.getByLabel('I understand all users must reconnect').check()
  await button(page, 'Save').click()
  await notice(page).getByText('Google OAuth setup saved.').waitFor()
  await page.getByText('new-client', { exact: true }).waitFor()
  expect(await page.locator('body').innerText()).not.toContain('key-7781')
})

it('stores a new secret only with the client for which it was typed', async () => {
  const { google } = site.deployment.data.oauth
  Object.assign(google, { client_id: 'ours', has_client_secret: true })
  const page = await openSection(site, 'oauth-google')
  await button(page, 'Edit').click()
  await page.getByLabel('Client secret').fill('key-7781')
  // A colleague stores another client meanwhile.
  Object.assign(google, { client_id: 'theirs' })
  await button(page, 'Save').click()
  await notice(page).getByText('Tick the box below and save again to confirm.').waitFor()
  const [request] = site.deployment.traffic.to('PUT', '/v1/admin/google-oauth')
  // The request has to name the client that was on the screen when the secret was typed. Had the
  // page sent the secret alone or with the newer ID, it would have ended up with the colleague's
  // client.
  expect(request?.body).toMatchObject({ client_id: 'ours', client_secret: 'key-7781' })
  expect(await page.getByLabel('Client ID').inputValue()).toBe('ours')
})

it('says that the Microsoft client is gone although nothing can be read afterwards', async () => {
  const page = await openSection(site, 'oauth-microsoft')
  const tenant = page.getByLabel('Directory (tenant) ID')
  await tenant.fill('common')
  await page.getByText('Values such as common, organizations').waitFor()
  // A word such as common names no single directory, so the form explains that and cannot be
  // saved.
  expect(await button(page, 'Save').isDisabled()).toBe(true)
  await button(page, 'Clear configuration').click()
  // Limited to GET, so the clearing itself succeeds and just the reading after it fails.
  site.deployment.faults.add({
    method: 'GET',
    path: '/v1/admin/microsoft-oauth',
    answer: { status: 500 },
    times: 99,
  })
  // The button in the question has the same name as the one that opened it, and comes last in the
  // page.
  await button(page, 'Clear configuration').last().click()
  await notice(page).getByText('Microsoft Entra ID cleared').waitFor()
  await page.getByText('Not configured', { exact: true }).waitFor()
  // What was typed waits for the next client, or for whoever wants back what is stored.
  expect(await tenant.inputValue()).toBe('common')
  await button(page, 'Refresh Microsoft Entra ID setup').click()
  await expect.poll(() => tenant.inputValue()).toBe('')
})

it('stores a token as its server expects it, says when that fails, and repeats it nowhere', async () => {
  const { deployment } = site
  const page = await openSection(site, 'workspace-apps')
  // Collects the console from here on, which is early enough, as no token has been typed yet.
  const logged: string[] = []
  page.on('console', (message) => logged.push(message.text()))
  // Fills in the dialog and sends it with Enter from the token field. Both calls use the same name
  // on purpose, so that the second needs a key of its own.
  async function add(token: string) {
    await button(page, 'Add MCP').click()
    await page.getByLabel('Name', { exact: true }).fill('Ünïcode')
    await page.getByLabel('URL', { exact: true }).fill('https://tools.example/mcp')
    await page.getByRole('textbox', { name: 'Token' }).fill(token)
    await page.keyboard.press('Enter')
  }
  await add('bearer   tok-7781')
  await notice(page).getByText('Workspace App "Ünïcode" saved.').waitFor()
  const [request] = deployment.traffic.to('POST', '/v1/admin/apps/unicode/key')
  // The token was typed as 'bearer   tok-7781'. It is sent with a capital letter and a single
  // space.
  expect(request?.body).toEqual({ api_key: 'Bearer tok-7781', header_name: 'Authorization' })

  const refusal = { status: 422, body: { detail: 'Bearer tok-7781 is no token' } }
  // The letters lose their marks in the key, and the second application of that name gets a
  // number: 'unicode', then 'unicode_2'.
  deployment.faults.add({ path: '/v1/admin/apps/unicode_2/key', answer: refusal })
  await add('tok-7781')
  await notice(page)
    .getByText(/^Workspace App "Ünïcode" saved, but the shared credential could not be stored: .*/)
    .waitFor()
  // This token was typed without 'Bearer', and the refusal quotes it with the word. The secret has
  // to be blotted out in that form, too.
  expect(await notice(page).innerText()).toContain('Bearer [redacted] is no token')
  // The application was saved before its key was refused, so it is listed and still asks for one.
  await page.getByText('Key required').waitFor()

  const { origins } = await page.context().storageState({ indexedDB: true })
  const shown = await page.locator('body').innerText()
  // One search over the stored data, the visible text and the console. Both tokens contain
  // 'tok-7781', so neither may have left a trace.
  expect([JSON.stringify(origins), shown, ...logged].join('\n')).not.toContain('tok-7781')
})

it('keeps what was typed for an application while somebody looks elsewhere, until they cancel', async () => {
  const page = await openSection(site, 'workspace-apps')
  await button(page, 'Add MCP').click()
  const name = page.getByLabel('Name', { exact: true })
  await name.fill('Stock')
  await page.getByRole('tab', { name: 'Branding' }).click()
  await page.getByRole('tab', { name: 'Workspace Apps' }).click()
  expect(await name.inputValue()).toBe('Stock')
  // Escape puts the dialog away but keeps what was typed, even on the way through the account
  // menu. Cancel, further down, is what throws it away.
  await page.keyboard.press('Escape')
  await page.getByRole('button', { name: /^Account menu/ }).click()
  await page.getByRole('menuitem', { name: 'Admin' }).click()
  await page.getByRole('tab', { name: 'Workspace Apps' }).click()
  await button(page, 'Add MCP').click()
  await expect.poll(() => name.inputValue()).toBe('Stock')
  await button(page, 'Cancel').click()
  await button(page, 'Add MCP').click()
  expect(await name.inputValue()).toBe('')
})

it('installs Replicate, signs in to it, and says once how that went', async () => {
  const page = await openSection(site, 'workspace-apps')
  await button(page, 'Install Replicate').click()
  await notice(page).getByText('Replicate installed. Click "Authenticate" below').waitFor()
  await button(page, 'Authenticate').click()
  await page.getByText('Allow as Jonas').click()
  await notice(page).getByText('"Replicate" is now authorized via OAuth.').waitFor()
  await button(page, 'Reconnect Replicate').waitFor()
  // Nothing of the sign-in may remain in the address, or a reload could report it a second time.
  expect(new URL(page.url()).search).toBe('?section=workspace-apps')
  await page.reload()
  // Waiting for the button first makes sure that the section is there again. Counting on an empty
  // page would give 0 without proving anything.
  await button(page, 'Reconnect Replicate').waitFor()
  expect(await notice(page).count()).toBe(0)
})

it('shows GitHub as installed when only its token was refused', async () => {
  const page = await openSection(site, 'workspace-apps')
  await button(page, 'Install GitHub').click()
  // Installing takes a request for the application and another for its key. Failing the second
  // leaves GitHub installed without a token.
  site.deployment.faults.add({ path: '/v1/admin/apps/github/key', answer: { status: 500 } })
  await page.getByLabel('Personal access token').fill('tok-7781')
  await button(page, 'Add GitHub').click()
  await page.getByRole('dialog').getByRole('alert').waitFor()
  await button(page, 'Cancel').click()
  await button(page, 'Edit GitHub').waitFor()
  expect(await button(page, 'Install GitHub').count()).toBe(0)
})

it('sets up the Telegram bot and the repository of blueprints', async () => {
  const page = await openSection(site, 'workspace-apps')
  await button(page, 'Remove Telegram').click()
  await button(page, 'Remove bot').click()
  await notice(page).getByText('Telegram Bot removed.').waitFor()
  await button(page, 'Install Telegram').click()
  const token = page.getByLabel('Bot token')
  await token.fill('tok-7781')
  await button(page, 'Add Telegram').click()
  // The refusal leaves the dialog open, so the right token can be filled into the same field.
  await page.getByText('no bot with the token [redacted]').waitFor()
  await token.fill('7781:secret-token')
  await button(page, 'Add Telegram').click()
  await notice(page).getByText('Telegram Bot setup saved.').waitFor()

  await button(page, 'Remove Blueprints').click()
  await button(page, 'Remove').click()
  await notice(page).getByText('Blueprints removed.').waitFor()
  await button(page, 'Install Blueprints').click()
  await page.getByLabel('Customer API key').fill('key-7781')
  // The dialog's own button comes last, after others that may have the same name.
  await button(page, 'Install').last().click()
  await notice(page).getByText('Blueprints installed.').waitFor()
  const [request] = site.deployment.traffic.to('POST', '/v1/admin/apps/blueprints')
  expect(request?.body).toEqual({ api_key: 'key-7781' })
})

it('gets rid of a stored credential that its server needs no more', async () => {
  const { data, faults } = site.deployment
  const page = await openSection(site, 'workspace-apps')
  await button(page, 'Add MCP').click()
  await page.getByLabel('Name', { exact: true }).fill('Open prices')
  await page.getByLabel('URL', { exact: true }).fill('https://tools.example/prices')
  await page.getByRole('textbox', { name: 'Token' }).fill('tok-7781')
  await page.keyboard.press('Enter')
  await button(page, 'Edit Open prices').click()
  await page.getByText('No credential', { exact: true }).click()
  // The removal is carried out but its answer is lost. The page has to go on to the new
  // installation and not stop at the error.
  faults.add({ method: 'DELETE', path: /^\/v1\/admin\/apps/, cut: 'answer' })
  await button(page, 'Remove and install again').click()
  await button(page, 'Remove').click()
  await button(page, 'Install Workspace App').click()
  await notice(page).getByText('Workspace App "Open prices" saved.').waitFor()
  const stored = data.workspaceApps.filter(({ label }) => label === 'Open prices')
  // The array has to match in length as well, so there is exactly one such application. It has its
  // old key again, which a leftover of the first would have taken.
  expect(stored).toMatchObject([{ app_key: 'open_prices', configured: false }])
})

it('shows all the rest when an older deployment shares no applications', async () => {
  // Set before the section is opened, as the list is read on entering.
  site.deployment.faults.add({ path: '/v1/admin/apps', answer: { status: 404 }, times: 99 })
  const page = await openSection(site, 'workspace-apps')
  await button(page, 'Remove Telegram').waitFor()
})
