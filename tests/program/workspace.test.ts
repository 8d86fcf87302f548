import { mkdir, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { createSampleDeployment, type SampleDeployment } from '@loomwell/sample-deployment'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, beforeEach, expect, it, vi } from 'vitest'
import { beginForTests } from '../support/endings'
import { signIn } from '../support/signIn'
import { createUser, type RunningProgram, type UserOfProgram } from './runProgram'

let deployment: SampleDeployment
let user: UserOfProgram
let program: RunningProgram
let page: Page
beforeAll(async () => {
  deployment = await createSampleDeployment()
})
afterAll(() => deployment.close())

async function begin() {
  user = await createUser()
  program = await user.run(`--deployment=${deployment.origin}`)
  page = program.page
  await signIn(page)
}
beginForTests(begin, () => user.close())

beforeEach(async () => {
  await page.evaluate("void (location.hash = '/chat')")
  await composer().waitFor()
})

const composer = (window = page) => window.getByRole('textbox', { name: 'Ask Loomwell' })
const press = (name: string | RegExp) => page.getByRole('button', { name }).first().click()
const choose = (name: string) => page.getByRole('menuitem', { name }).click()

async function logOut() {
  await press('Account menu')
  await choose('Log out')
  await page.getByRole('dialog').getByRole('button', { name: 'Log out' }).click()
}

const showsDraft = (text: string) =>
  vi.waitFor(async () => expect(await composer().inputValue()).toBe(text))

it('shows a chat in a window of its own until its person signs out, and nothing of them to the next', async () => {
  const title = (await page.locator('.conversation-title').last().textContent()) ?? ''
  await page.getByText(title).click({ modifiers: ['Control'] })
  const window = await program.findWindow(title)
  await composer(window).waitFor()

  await logOut()
  await vi.waitFor(() => expect(program.pages()).toHaveLength(1))
  await signIn(page, 'tomas@northlight.example')
  await page.getByText('Partner price').waitFor()
  await showsDraft('')
  expect(await page.getByText(title).count()).toBe(0)
  await logOut()
  await signIn(page)
})

it('opens a chat in a window of its own for a click with Ctrl', async () => {
  const chat = page.getByRole('button', { name: /^Summary of the supplier call/ })
  await chat.click({ modifiers: ['Control'] })
  const window = await program.findWindow('Summary of the supplier call')
  expect(await window.getByRole('complementary').count()).toBe(0)
  expect(await chat.getAttribute('aria-current')).toBeNull()
})

it('may tell people outside its window that something waits for them', async () => {
  expect(await page.evaluate('Notification.permission')).toBe('granted')
})

it('goes back and forward by keys, and names the window by its page', async () => {
  const isTitled = (title: string) => expect.poll(() => page.title()).toBe(title)
  await press(/^Inbox/)
  await isTitled('Inbox – Loomwell')
  await press('Show recordings')
  await isTitled('Recordings – Loomwell')
  await page.keyboard.press('Alt+ArrowLeft')
  await isTitled('Inbox – Loomwell')
  await page.keyboard.press('Alt+ArrowRight')
  await isTitled('Recordings – Loomwell')
  await page.evaluate(`void (location.hash = '/file-drop')`)
  await isTitled('File drop – Loomwell')
})

it('leads to any of hundreds of recordings, of which it draws those near what is seen', async () => {
  for (let call = 100; call < 500; call += 1) {
    const id = `20260101-090000-000${call}`
    const startedAt = '2026-01-01T09:00:00Z'
    const metadata = { id, title: `Call ${call}`, startedAt, keepAudio: false, status: 'ready' }
    const folder = join(user.dataDirectory, 'recordings', id)
    await mkdir(folder, { recursive: true })
    await writeFile(join(folder, 'metadata.json'), JSON.stringify(metadata))
  }
  await press('Show recordings')
  const entries = page.getByRole('listitem')
  await expect.poll(() => entries.count()).toBe(400)
  expect(await entries.getByRole('button').count()).toBeLessThan(400)
  await entries.filter({ hasText: 'Call 300' }).click()
  await page
    .getByRole('region', { name: 'Meeting Recording detail' })
    .getByText('Call 300')
    .waitFor()
})

it('ends from the account menu where no tray icon does it', async () => {
  await press(/^Account menu/)
  await choose('Quit Loomwell')
  await program.ended
  program = await user.run()
  page = program.page
  await composer().waitFor()
})

it('offers nothing but documents in the window of a document', async () => {
  await page.keyboard.press('Control+k')
  await page.keyboard.type('launch plan')
  await page
    .getByRole('group', { name: 'Files' })
    .getByRole('option')
    .click({ modifiers: ['Control'] })
  const window = await program.findWindow('Launch plan, first quarter')

  await window.keyboard.press('Control+k')
  const groups = window.getByRole('dialog', { name: 'Command palette' }).getByRole('group')
  expect(await groups.allTextContents()).toEqual([expect.stringMatching(/^Recent/)])
  await window.keyboard.type('reseller prices')
  await groups.filter({ hasText: 'Files' }).getByRole('option').waitFor()
  await window.keyboard.press('Enter')
  await window.getByRole('heading', { name: 'Reseller prices' }).first().waitFor()
  await window.close()
})

it('shows a document in a window of its own, with a chat about it, and leads back from links', async () => {
  await page.keyboard.press('Control+k')
  await page.keyboard.type('launch plan')
  await page.getByRole('option', { name: 'Launch plan.md' }).first().click()
  await page.getByRole('button', { name: 'Fullscreen' }).click({ modifiers: ['Control'] })
  const window = await program.findWindow('Launch plan, first quarter')
  const button = (name: string) => window.getByRole('button', { name, exact: true })
  await button('Chat about this document').click()
  expect(await window.getByRole('button', { name: /fullscreen/i }).count()).toBe(0)

  const chat = window.getByRole('region', { name: /^Chat about/ })
  await chat.getByRole('textbox').fill('sources')
  await button('Send message').click()
  await chat.getByText(/^Sources: /).click()
  await chat.getByText('engineering/Lamp 2/Repair.md').click()
  await window.getByRole('heading', { name: 'Source Repair' }).waitFor()
  await button('Back').click()
  await chat.getByText(/^Sources: /).waitFor()
  await window.close()
})
