/*
 * Drives the admin sections for AI providers and for the general AI settings, and checks the
 * notices on screen against the stored data and the requests sent. Each test enters as an admin in
 * the section it needs and takes its page from there, so the tests share the site but no page
 * variable. Faults delay, refuse, cut or hold an answer, and must be in place before the press
 * that sends the request. Data that a test changes behind the page stands for what colleagues do
 * meanwhile.
 */
import type { Page } from 'playwright-core'
import { expect, it } from 'vitest'
import { freshWebSite } from './freshWebSite'

const site = freshWebSite()

const providers = () => site.deployment.data.aiProviders
/**
 * Returns when the heading of the settings is there. The section itself may still be loading, so
 * each test goes on to wait for what it needs.
 */
async function openSection(section: string) {
  const page = await site.enter(`/admin?section=${section}`, { person: 'admin' })
  await page.getByRole('heading', { name: 'Admin settings' }).waitFor()
  return page
}
/**
 * Without exact, a name also matches inside longer ones, and a press could become ambiguous.
 */
const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true })
const notice = (page: Page) => page.locator('.settings-notice')

it('says what a deleted provider was used for, and what nobody could check', async () => {
  const { faults } = site.deployment
  const page = await openSection('ai-providers-list')
  await button(page, 'Manage Northlight AI').click()
  await page.getByTitle('Delete lumen-2, which is used by AI General Chat').waitFor()
  // Refused before the dialog opens, so one of the uses cannot be looked up. The dialog has to
  // list it as unverified and not leave it out.
  faults.add({ path: '/v1/admin/ai-auto-review', answer: { status: 503 } })
  await button(page, 'Delete provider').click()
  const dialog = page.getByRole('dialog')
  await dialog.getByText('Auto approve settings could not be verified').waitFor()
  expect(await dialog.getByRole('listitem').allInnerTexts()).toEqual([
    'AI General Chat',
    'Image Model',
    'Auto approve settings could not be verified',
  ])
  // Looked up within the dialog, because the button that opened it has the same name.
  await dialog.getByRole('button', { name: 'Delete provider' }).click()
  await notice(page).getByText('Provider "Northlight AI" removed.').waitFor()
  await page.getByText('No AI providers are configured yet.').waitFor()

  await page.getByRole('tab', { name: 'General' }).click()
  await page
    .getByText('No chat model is configured. Choose a model below before starting a chat.')
    .waitFor()
  // There is none to choose, so the way leads to where there will be.
  await button(page, 'Add provider').click()
  await page.getByText('No AI providers are configured yet.').waitFor()
})

it('loses no letter of a set-up while access changes, and adds one provider after a lost answer', async () => {
  const { data, faults } = site.deployment
  const page = await openSection('ai-providers-list')
  await button(page, 'Add provider').first().click()
  await button(page, 'Add Anthropic').click()
  const name = page.getByLabel('Configuration name')
  // Typing adds to what is in the field, so a name filled in beforehand has to go first.
  await name.fill('')
  await name.pressSequentially('Letters ', { delay: 10 })
  const admin = data.personWithEmail('admin@northlight.example')
  // The 16 characters typed below come 25 ms apart and take about 400 ms. An answer after 300 ms
  // can thus arrive between two letters, where a form that is built anew would lose some.
  faults.add({ path: '/v1/access/profile', delayMs: 300 })
  if (admin) data.access.changed(admin, 'access.role_update')
  await name.pressSequentially('and more of them', { delay: 25 })
  expect(await name.inputValue()).toBe('Letters and more of them')

  // It is still there after a look at another section, but for the key.
  await page.getByLabel('API key').fill('key-7781')
  await page.getByRole('tab', { name: 'Branding' }).click()
  await page.getByRole('heading', { name: 'Branding' }).waitFor()
  await page.getByRole('tab', { name: 'Providers' }).click()
  expect(await name.inputValue()).toBe('Letters and more of them')
  expect(await page.getByLabel('API key').inputValue()).toBe('')
  // The key was dropped with the change of section, so there is nothing to save with until it is
  // typed again.
  expect(await button(page, 'Save provider').isDisabled()).toBe(true)

  await page.getByLabel('API key').fill('key-7781')
  // The request arrives and the provider is stored, but the page loses the answer and has to find
  // out for itself whether the save went through.
  const lost = { cut: 'answer', afterBytes: 1 } as const
  faults.add({ method: 'POST', path: '/v1/admin/ai-providers', ...lost })
  await button(page, 'Save provider').click()
  await notice(page).getByText('Provider "Letters and more of them" added.').waitFor()
  await page.getByRole('heading', { name: 'Letters and more of them' }).waitFor()
  // One provider from the sample and one added. Sending the lost request blindly again could have
  // made three.
  expect(providers()).toHaveLength(2)
  // The key may not be left in the cookies or the local storage of the browser either.
  expect(JSON.stringify(await page.context().storageState())).not.toContain('key-7781')
})

it('adds one provider although people look elsewhere meanwhile, and says so where they are', async () => {
  const page = await openSection('ai-providers-list')
  await button(page, 'Add provider').first().click()
  await button(page, 'Add Anthropic').click()
  await page.getByLabel('API key').fill('key-7781')
  // Held until release() is called, so the save is still under way during the walk through the
  // other sections.
  const release = site.deployment.faults.hold({ method: 'POST', path: '/v1/admin/ai-providers' })
  // Enter adds a model in its own field, and saves the provider in the others.
  await page.getByLabel('New model ID').fill('claude-next')
  await page.keyboard.press('Enter')
  await page.getByRole('radio', { name: 'Make claude-next default' }).waitFor()
  await page.getByLabel('API key').press('Enter')
  await page.getByRole('tab', { name: 'Branding' }).click()
  await page.getByRole('tab', { name: 'Providers' }).click()
  await page.getByLabel('API key').waitFor()
  // The form was left and opened again, yet it still knows of the running save. A button that had
  // forgotten it would invite a second one.
  expect(await button(page, 'Save provider').getAttribute('aria-busy')).toBe('true')
  await page.getByRole('tab', { name: 'General' }).click()
  await page.getByRole('heading', { name: 'AI General' }).waitFor()
  // The answer comes while another section is shown, and the notice has to appear there.
  release()
  await notice(page).getByText('Provider "Anthropic" added.').waitFor()
  expect(providers()).toHaveLength(2)
})

it('never repeats a credential that was refused, and keeps it in the dialog', async () => {
  const page = await openSection('ai-providers-list')
  await button(page, 'Manage Northlight AI').click()
  await button(page, 'Rotate credential').click()
  const key = page.getByLabel('API key')
  await key.fill('key-7781')
  // The refusal quotes the key, so a page that showed the detail as it came would put the secret
  // on the screen.
  const refusal = { status: 400, body: { detail: 'The key key-7781 is unknown' } }
  site.deployment.faults.add({ method: 'POST', path: /credential$/, answer: refusal })
  await button(page, 'Save credential').click()
  await page.getByText('is unknown').waitFor()
  // innerText leaves out the values of input fields. The key may therefore stay in its field, as
  // the next check wants, while it must be missing from the text.
  expect(await page.locator('body').innerText()).not.toContain('key-7781')
  expect(await key.inputValue()).toBe('key-7781')
  // Saved without typing again: the key kept in the field is what goes out this time.
  await button(page, 'Save credential').click()
  await notice(page).getByText('Credential saved for "Northlight AI".').waitFor()
})

it('switches the gate of Auto approve off with a provider that has none', async () => {
  const { data, traffic } = site.deployment
  const [first] = providers()
  if (!first) throw new Error('The sample needs a provider.')
  // The copy takes over everything else from the sample and differs in its identity and in having
  // the gate. It has to be in the data before the section is opened and reads it.
  providers().push({
    ...first,
    id: 'gate',
    name: 'With a gate',
    is_default: false,
    supports_vesk_gate: true,
  })
  data.models.review = { provider_config_id: 'gate', model: 'lumen-2' }
  data.veskEnabled = true
  const page = await openSection('ai-general')
  // The tabs belong to the keyboard, too.
  await page.getByRole('tab', { name: 'Default Model' }).focus()
  // The arrow alone changes the tab. The gate is then found without a click.
  await page.keyboard.press('ArrowLeft')
  const gate = button(page, 'Use Trimline Vesk via OpenRouter')
  await expect.poll(() => gate.getAttribute('aria-pressed')).toBe('true')

  await page.getByLabel('Auto approve model: With a gate').click()
  await page.getByRole('option', { name: 'Northlight AI lumen-2-mini' }).click()
  await page.getByText('Vesk is available when Auto approve uses').waitFor()
  await button(page, 'Save Auto approve').click()
  await notice(page).getByText('Auto approve set to lumen-2-mini.').waitFor()
  // Choosing a provider without the gate has to send vesk_enabled as false, and not merely leave
  // it out. Comparing the whole list also proves that one request was sent.
  expect(traffic.to('PATCH', '/v1/admin/ai-auto-review').map(({ body }) => body)).toEqual([
    { provider_config_id: first.id, model: 'lumen-2-mini', vesk_enabled: false },
  ])
})

it('keeps the choices of a colleague, and one’s own until they are saved', async () => {
  const { data } = site.deployment
  const provider_config_id = providers()[0]?.id ?? ''
  const page = await openSection('ai-general')
  await button(page, 'Automatic model selection').click()
  await page.getByLabel('Model router: Vesk').click()
  await page.getByRole('option', { name: 'Northlight AI lumen-2-mini' }).click()
  await page.getByLabel('Model choice 1').click()
  await page.getByRole('option', { name: 'Northlight AI lumen-2-mini' }).click()
  await page.getByLabel('Reason 1').fill('Quick things')
  await page.getByRole('tab', { name: 'Branding' }).click()
  await page.getByRole('tab', { name: 'General' }).click()
  await expect.poll(() => page.getByLabel('Reason 1').inputValue()).toBe('Quick things')

  const theirs = { provider_config_id, model: 'lumen-2', reason: 'Long things' }
  // Changed in the data after the page has read it, so the page saves without having seen this
  // choice.
  data.modelChoice = { ...data.modelChoice, choices: [theirs] }
  await button(page, 'Save choices').click()
  await notice(page).getByText('Model choices saved.').waitFor()
  // Both survive: the colleague's choice comes first and one's own after it. A save that simply
  // sent the form's single choice would have wiped out theirs.
  expect(data.modelChoice).toMatchObject({
    enabled: true,
    router: { kind: 'model', model: 'lumen-2-mini' },
    choices: [theirs, { provider_config_id, model: 'lumen-2-mini', reason: 'Quick things' }],
  })
  // The merge has moved the own choice from place 1 to place 2. End puts the caret behind 'Quick
  // things', so that the typing adds to it.
  await page.getByLabel('Reason 2').press('End')
  await page.getByLabel('Reason 2').pressSequentially(' and small')
  expect(await page.getByLabel('Reason 2').inputValue()).toMatch(/ and small$/)
})
