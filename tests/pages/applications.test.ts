import { afterAll, beforeAll, beforeEach, expect, it } from 'vitest'
import { button, notice, openSection } from './administrationSection'
import { openWebSite, type WebSite } from './webPage'

let site: WebSite
beforeAll(async () => {
  site = await openWebSite()
})
afterAll(() => site.close())
beforeEach(async () => {
  await site.leave()
  site.deployment.traffic.clear()
  site.deployment.faults.clear()
})

it('gives a search provider its key, and says so although the list cannot be read again', async () => {
  const page = await openSection(site, 'web-search')
  await button(page, 'Install').click()
  await notice(page).getByText('Exa installed. Add the shared API key to finish').waitFor()
  await button(page, 'Set API key for Exa').click()
  await page.keyboard.type(' key-7781 ')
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
  await expect(page.locator(':focus').getAttribute('aria-label')).resolves.toBe(
    'Set API key for Exa',
  )
  site.deployment.faults.clear()
  await button(page, 'Remove Exa').click()
  await notice(page).getByText('Exa removed.').waitFor()
})

it('leaves the address alone to which Google sends people, and asks before everybody is cut off', async () => {
  const { google } = site.deployment.data.oauth
  const redirect_uri = 'https://old.northlight.example/back'
  Object.assign(google, { redirect_uri })
  const page = await openSection(site, 'oauth-google')
  expect(await page.getByLabel('Google callback URL', { exact: true }).inputValue()).toBe(
    redirect_uri,
  )
  await button(page, 'Allow Google sign-in').click()
  await notice(page).getByText('Google sign-in disabled.').waitFor()
  expect(site.deployment.data.oauth.google).toMatchObject({ enabled: false, redirect_uri })

  await button(page, 'Edit').click()
  await page.getByLabel('Client ID').fill('new-client')
  await page.getByLabel('Client secret').fill('key-7781')
  await button(page, 'Save').click()
  await notice(page).getByText('Tick the box below and save again to confirm.').waitFor()
  expect(site.deployment.data.oauth.google.client_id).toBe('northlight-google')
  await page.getByLabel('I understand all users must reconnect').check()
  await button(page, 'Save').click()
  await notice(page).getByText('Google OAuth setup saved.').waitFor()
  await page.getByText('new-client', { exact: true }).waitFor()
  expect(await page.locator('body').innerText()).not.toContain('key-7781')
})

it('says that the Microsoft client is gone although nothing can be read afterwards', async () => {
  const page = await openSection(site, 'oauth-microsoft')
  const tenant = page.getByLabel('Directory (tenant) ID')
  await tenant.fill('common')
  await page.getByText('Values such as common, organizations').waitFor()
  expect(await button(page, 'Save').isDisabled()).toBe(true)
  await button(page, 'Clear configuration').click()
  site.deployment.faults.add({
    method: 'GET',
    path: '/v1/admin/microsoft-oauth',
    answer: { status: 500 },
    times: 99,
  })
  await button(page, 'Clear configuration').last().click()
  await notice(page).getByText('Microsoft Entra ID cleared').waitFor()
  await page.getByText('Not configured', { exact: true }).waitFor()
  // What was typed waits for the next client.
  expect(await tenant.inputValue()).toBe('common')
})
