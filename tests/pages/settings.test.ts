/*
 * Checks the settings, which lie over the page they were opened from: account, chat, review rules,
 * tool servers and other connections. Most tests open a section by its address, change something
 * on screen and compare the notice with the deployment's data. Faults refuse a request, lose its
 * answer or hold it until released, to show that typed text survives and that nothing is stored
 * twice. The last tests hold back a change on the page behind, open the settings over it and then
 * look at what closing them or going back reveals.
 */
import type { Page } from 'playwright-core'
import { expect, it } from 'vitest'
import { freshWebSite } from './freshWebSite'

const site = freshWebSite()

/**
 * `query` chooses the section. Waiting for the tabs means callers get settings that are already on
 * screen.
 */
async function openSettings(query = '', person = 'maria') {
  const page = await site.enter(`/settings${query}`, { person })
  await page.getByRole('tablist', { name: 'Account settings' }).waitFor()
  return page
}
const button = (page: Page, name: string | RegExp) =>
  page.getByRole('button', { name, exact: typeof name === 'string' })
const notice = (page: Page) => page.locator('.settings-notice')

it('keeps what somebody types while their account is being saved, and in another section', async () => {
  const page = await openSettings()
  const name = page.getByLabel('Name', { exact: true })
  expect(await button(page, 'Save Account').isDisabled()).toBe(true)
  await name.fill('Maria L.')
  // Holds the save that Enter sends with "Maria L." while the field goes on to "Maria Linnea". The
  // answer must not put the older name back into the field.
  const release = site.deployment.faults.hold({ method: 'PATCH', path: '/v1/auth/me' })
  await page.keyboard.press('Enter')
  await name.fill('Maria Linnea')
  release()
  await notice(page).getByText('Account updated.').waitFor()
  // The deployment has what was sent, not what was typed afterwards.
  expect(site.deployment.data.people[0]?.full_name).toBe('Maria L.')

  await page.getByRole('tab', { name: 'Disclaimer' }).click()
  await page.getByRole('tab', { name: 'Account', exact: true }).click()
  expect(await name.inputValue()).toBe('Maria Linnea')
  // The notice belonged to the finished save and must not return with the section.
  expect(await notice(page).count()).toBe(0)
  // Neither the case nor the space matches `America/New_York`, yet the search must offer it.
  await page.getByLabel('Timezone').fill('new york')
  await page.getByRole('option', { name: /New_York/ }).click()
  await button(page, 'Save Account').click()
  await notice(page).waitFor()
  expect(site.deployment.data.people[0]).toMatchObject({
    full_name: 'Maria Linnea',
    timezone: 'America/New_York',
  })
  // Nobody has told which one the server has, and it is not hers.
  await page.getByLabel('Timezone').fill('server')
  await page.getByRole('option', { name: 'Server timezone', exact: true }).waitFor()
})

it('switches suggestions back when the deployment refuses', async () => {
  const page = await openSettings('?section=chat')
  const toggle = button(page, 'Suggested follow-ups')
  // Added after the settings have opened, so it meets the change and not the reading before it.
  site.deployment.faults.add({ path: '/v1/auth/me', answer: { status: 503, body: {} } })
  await toggle.click()
  await notice(page)
    .getByText(/^Server Error/)
    .waitFor()
  // Pressed again, as before the click: the switch must show what the deployment holds.
  expect(await toggle.getAttribute('aria-pressed')).toBe('true')
  await toggle.click()
  await expect.poll(() => site.deployment.data.people[0]?.chat_suggestions_enabled).toBe(false)
})

it('saves a rule over what a colleague has made of it, once people have seen that', async () => {
  const { people, rules } = site.deployment.data
  const [maria] = people
  if (!maria) throw new Error('Maria is gone.')
  const page = await openSettings('?section=auto-review-rules')
  await button(page, 'Edit').click()
  const text = page.getByLabel('Exact rule text')
  // 301 characters to a reader, but 602 by JavaScript's `length`, as each emoji takes two units. A
  // rule of this size must not be saved.
  await text.fill('😀'.repeat(301))
  expect(await button(page, 'Save rule').isDisabled()).toBe(true)
  await text.fill(' Ask me first. ')
  const [rule] = rules.of(maria.id, false)
  // Changes the rule behind the open form, so the first save meets a newer text than the one the
  // form began with.
  rules.change(maria.id, rule?.rule_id ?? '', 1, maria, 'Never ask me.')
  await button(page, 'Save rule').click()
  await page.getByText('This rule has changed meanwhile. It says now:').waitFor()
  await page.getByText('Never ask me.').waitFor()
  // The refusal leaves the typed text as it was, with its outer spaces.
  expect(await text.inputValue()).toBe(' Ask me first. ')
  await button(page, 'Save rule').click()
  await text.waitFor({ state: 'detached' })
  // Revision 3 comes from the colleague's change and the second save. The refused save has added
  // none.
  expect(rules.of(maria.id, false)).toMatchObject([{ text: ' Ask me first. ', revision: 3 }])
})

/** Maria's tool server with two headers. */
function addServer() {
  const { people, toolServers } = site.deployment.data
  const [maria] = people
  if (!maria) throw new Error('Maria is gone.')
  // Leaves the new server as the only one, so that "Edit MCP server" fits a single button.
  for (const server of toolServers.of(maria)) toolServers.remove(server)
  const headers = { 'X-Key': 'k', 'X-Team': 't' }
  // The tests keep this record and compare its headers after saving. The order counts too: X-Key
  // is row 0 and X-Team row 1.
  return toolServers.add({ name: 'Stock', url: 'https://stock.example/mcp', headers }, maria)
}

async function editServer() {
  const page = await openSettings('?section=apps')
  await page.getByRole('tab', { name: 'MCP' }).click()
  await button(page, 'Edit MCP server').click()
  // Rows are counted anew at each use: once the first header is removed, `value(0)` means X-Team.
  const value = (row: number) => page.getByLabel('header value', { exact: true }).nth(row)
  return { page, value, save: () => button(page, 'Save changes').click() }
}

it.each(['replace', 'merge'] as const)(
  'stores the headers that people see, where the deployment would %s them',
  async (toolServerHeaders) => {
    site.deployment.settings.toolServerHeaders = toolServerHeaders
    const server = addServer()
    const { page, value, save } = await editServer()
    // Stored values are not shown, so an empty field here stands for a value that exists but that
    // the page does not know.
    expect(await value(0).inputValue()).toBe('')
    await button(page, 'Remove header').first().click()
    await save()
    // Removing X-Key must not cost X-Team its value, so the save asks for that value first.
    await notice(page).getByText('Enter the value of X-Team again to keep it.').waitFor()
    await value(0).fill('team')
    await save()
    await notice(page).getByText('MCP server updated.').waitFor()
    // An exact comparison: X-Key must be gone even where the deployment merges what it gets into
    // what it has.
    expect(server.headers).toEqual({ 'X-Team': 'team' })
  },
)

it('says which header a deployment has forgotten, and stores it again', async () => {
  site.deployment.settings.toolServerHeaders = 'replace'
  const server = addServer()
  const { page, value, save } = await editServer()
  await value(0).fill('new')
  await save()
  // With `replace`, sending just the new X-Key makes the deployment drop X-Team. The page notices
  // that and asks for the value instead of reporting success.
  await notice(page).getByText('no value is stored for X-Team any more').waitFor()
  await value(1).fill('team')
  await save()
  await notice(page).getByText('MCP server updated.').waitFor()
  // The second save must send X-Key along again, or `replace` would now drop that one.
  expect(server.headers).toEqual({ 'X-Key': 'new', 'X-Team': 'team' })
})

it('keeps a begun tool server, with its secrets, while people look at another section', async () => {
  addServer()
  const { page, value, save } = await editServer()
  await page.getByLabel('Name', { exact: true }).fill('Stock of lamps')
  await value(0).fill('secret')
  await page.getByRole('tab', { name: 'Account', exact: true }).click()
  await page.getByRole('tab', { name: 'Apps', exact: true }).click()
  expect(await value(0).inputValue()).toBe('secret')
  await save()
  await notice(page).waitFor()
})

it('adds a tool server once when people look elsewhere meanwhile, and repeats no header of it', async () => {
  const { data, faults } = site.deployment
  const [maria] = data.people
  const page = await openSettings('?section=apps')
  await button(page, 'Add MCP').click()
  await page.getByLabel('Name', { exact: true }).fill('Prices')
  await page.getByLabel('URL', { exact: true }).fill('https://prices.example/mcp')
  await page.getByLabel('header key', { exact: true }).fill('Authorization')
  await page.getByLabel('header value', { exact: true }).fill('Bearer tok-7781')
  // An answer that repeats the secret. The notice may show the sentence, but with the token
  // replaced.
  const detail = 'The header "Bearer tok-7781" is too short'
  faults.add({
    path: '/v1/integrations/mcp',
    answer: { status: 422, body: { detail } },
    method: 'POST',
  })
  await button(page, 'Save').click()
  await notice(page).getByText('The header "Bearer [redacted]" is too short').waitFor()

  // Keeps the server from being confirmed while the settings are closed and opened again.
  const release = faults.hold({ method: 'POST', path: '/v1/integrations/mcp' })
  await button(page, 'Save').click()
  await page.keyboard.press('Escape')
  await page.getByRole('tablist', { name: 'Account settings' }).waitFor({ state: 'detached' })
  await button(page, /^Account menu/).click()
  await page.getByRole('menuitem', { name: 'Settings' }).click()
  await page.getByRole('tab', { name: 'Apps', exact: true }).click()
  // Enter would send the form a second time. As the first request is still under way, this must do
  // nothing, and "Back" stays disabled too.
  await page.getByLabel('Name', { exact: true }).press('Enter')
  expect(await button(page, 'Back').isDisabled()).toBe(true)
  release()
  await notice(page).getByText('MCP server added.').waitFor()
  await page.getByLabel('URL', { exact: true }).waitFor({ state: 'detached' })
  const prices = () =>
    (maria ? data.toolServers.of(maria) : []).filter(({ name }) => name === 'Prices')
  // Arrays must agree in length here, so a server added twice would fail. The header is stored in
  // full, though the notice had hidden it.
  expect(prices()).toMatchObject([{ headers: { Authorization: 'Bearer tok-7781' } }])

  await page.getByRole('tab', { name: 'MCP' }).click()
  // The server is removed but the answer is lost, so the page has to find out that the removal
  // worked.
  faults.add({ method: 'DELETE', path: /integrations\/mcp/, cut: 'answer' })
  await page.locator('li', { hasText: 'Prices' }).getByLabel('Remove MCP server').click()
  await button(page, 'Remove').click()
  await notice(page).getByText('MCP server removed.').waitFor()
  expect(prices()).toEqual([])
})

it('connects Telegram although the answer to its only code was lost', async () => {
  const { telegramBot, faults } = site.deployment
  // The bot hands out the number and the code that the form asks for further down.
  const { telegram_user_id, verification_code } = telegramBot.greet()
  const page = await openSettings('?section=apps&connector=telegram')
  const row = page.locator('.managed-app-card--sought')
  await row.getByRole('button', { name: 'Connect' }).click()
  await page.getByLabel('Telegram user ID').fill('@maria')
  await page.keyboard.press('Enter')
  await page.getByText('Enter the numeric Telegram user ID sent by the bot.').waitFor()
  // Spaces and leading zeros are tolerated: for a number 12345 this types " 0012345 ", and the
  // card must then show 12345.
  await page.getByLabel('Telegram user ID').fill(` 00${telegram_user_id} `)
  await page.getByLabel('Verification code').fill(verification_code)
  // The code is used up although the page gets no answer. Sending it again could not succeed, so
  // the page must learn of the connection in another way.
  faults.add({ path: '/v1/integrations/telegram/connect', method: 'POST', cut: 'answer' })
  await page.keyboard.press('Enter')
  await notice(page).getByText('Telegram connected successfully.').waitFor()
  await row.getByText(`Telegram ID ${telegram_user_id}`).waitFor()
})

it('says how a connect ended on a page of Google, which names no section', async () => {
  // Without a section in the address the outcome alone must lead to "Apps", and %20 must be read
  // as a space.
  const page = await openSettings('?google=error&message=Access%20denied')
  await page.getByRole('heading', { name: 'Apps' }).waitFor()
  await notice(page).getByText('Access denied').waitFor()
})

const press = (page: Page, name: string | RegExp) => button(page, name).first().click()
/**
 * Returns the name because the button with the chat's actions carries it in its label.
 */
async function openSupplierCall(page: Page) {
  const name = 'Summary of the supplier call'
  await page.locator('.conversation-row').filter({ hasText: name }).click()
  return name
}

// An example names the settings to open, the path to start from, the request to hold, the steps
// that cause it, what appears when it is done, and the path that then applies. `as const` keeps
// the pairs as tuples, so the test function gets typed arguments.
it.each([
  [
    'a workflow is deleted',
    {
      settings: 'Settings · Account',
      from: '/workflows',
      request: { method: 'DELETE', path: /^\/v1\/workflows\// },
      async begin(page: Page) {
        await page.getByRole('link', { name: 'Weekly launch report', exact: true }).first().click()
        await press(page, 'Workflow actions')
        await page.getByRole('menuitem', { name: 'Delete Weekly launch report' }).click()
        await press(page, 'Delete workflow')
      },
      result: (page: Page) => page.getByLabel('Search workflows').first(),
      address: /^\/workflows$/,
    },
  ],
  [
    'a workflow is made',
    {
      settings: 'Admin',
      from: '/workflows',
      request: { method: 'POST', path: '/v1/workflows' },
      begin: (page: Page) => press(page, 'New workflow'),
      result: (page: Page) => page.getByLabel('Workflow Builder message').first(),
      address: /^\/workflows\/[^/]+$/,
    },
  ],
  [
    'a chat is deleted',
    {
      settings: 'Settings · Account',
      from: '/chat',
      request: { method: 'DELETE', path: /^\/v1\/chat-conversations\// },
      async begin(page: Page) {
        await press(page, `Actions for ${await openSupplierCall(page)}`)
        await page.getByRole('menuitem', { name: 'Delete' }).click()
        // `press` would take the first match; here the last one is wanted.
        await button(page, 'Delete').last().click()
      },
      result: (page: Page) => page.getByText(/^Good (Morning|Afternoon|Evening)/),
      address: /^\/$/,
    },
  ],
  [
    'a question is asked in a chat of its own',
    {
      settings: 'Settings · Account',
      from: '/chat',
      request: { method: 'POST', path: /\/forks$/ },
      async begin(page: Page) {
        await openSupplierCall(page)
        await button(page, 'Edit and fork').last().press('Enter')
        // Typed without choosing a field: opening the editor must have moved the focus into it.
        await page.keyboard.type('Briefly. ')
        await page.keyboard.press('Enter')
      },
      result: (page: Page) => page.getByLabel('Stop generation').first(),
      address: /^\/$/,
    },
  ],
] as const)(
  'stays open when %s behind it, and then shows what came of that',
  async (_what, example) => {
    const { settings, from, request, begin, result, address } = example
    const page = await site.enter(from)
    const path = () => new URL(page.url()).pathname
    // Set before `begin`, so the change is still under way when the settings open over the page.
    const answer = site.deployment.faults.hold(request)
    await begin(page)
    await page.keyboard.press('Control+k')
    await page.keyboard.type(settings)
    await page.getByRole('option', { name: settings }).first().click()
    const close = button(page, /^Close (admin )?settings$/)
    await close.waitFor()
    answer()
    // `attached` asks only that the element exists, as the settings still cover it. After closing,
    // the same element is awaited as visible.
    await result(page).waitFor({ state: 'attached' })
    // Going to another section must not matter: one click on close still leads out of the
    // settings.
    await page.locator('.settings-tab').last().click()
    await close.click()
    await result(page).waitFor()
    expect(path()).toMatch(address)
    // What had the focus before is gone.
    await page.locator('.workspace :focus').waitFor()
    await page.goBack()
    // One step back from the result is the page it began on, with no stop at the settings between
    // them, and one step forward leads to the result again.
    await expect.poll(path).toBe(from)
    await page.goForward()
    await expect.poll(path).toMatch(address)
  },
)

it('stays open when the page behind it turns out to be missing, and then shows the chat', async () => {
  site.deployment.settings.workflows = false
  // The page cannot know yet that workflows are switched off, so the settings open over an address
  // that is about to lose its page.
  const answer = site.deployment.faults.hold({ path: '/v1/deployment/capabilities' })
  const page = await site.enter('/workflows')
  await press(page, /^Account menu/)
  await page.getByRole('menuitem', { name: 'Settings' }).click()
  await button(page, 'Close settings').waitFor()
  answer()
  const composer = page.getByLabel('Ask Loomwell')
  // The chat takes the place of the missing page underneath, while the settings stay on top.
  await composer.waitFor({ state: 'attached' })
  await page.getByRole('tab', { name: 'Disclaimer' }).click()
  // A single step back closes the settings, although another section was opened in between.
  await page.goBack()
  await composer.waitFor()
})
