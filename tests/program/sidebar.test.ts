import { createSampleDeployment, type SampleDeployment } from '@loomwell/sample-deployment'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, beforeEach, expect, it } from 'vitest'
import { signIn, switchTo } from '../support/signIn'
import { createUser, roster, type RunningProgram, type UserOfProgram } from './runProgram'

const EMAIL = 'maria@northlight.example'

let northlight: SampleDeployment
let harbour: SampleDeployment
let user: UserOfProgram
let program: RunningProgram
let page: Page
beforeAll(async () => {
  ;[northlight, harbour, user] = await Promise.all([
    createSampleDeployment(),
    createSampleDeployment({ name: 'Harbour' }),
    createUser(),
  ])
  for (const notification of inbox().of(maria())) notification.read_at = notification.created_at
  program = await user.run(`--deployment=${northlight.origin}`)
  page = program.page
  await signIn(page)
})
afterAll(async () => {
  await user.close()
  await Promise.all([northlight.close(), harbour.close()])
})

beforeEach(async () => {
  await page.evaluate("void (location.hash = '/chat')")
  await composer().waitFor()
})

const inbox = () => northlight.data.inbox
const maria = () => northlight.data.personWithEmail(EMAIL) ?? expect.unreachable()
const composer = () => page.getByRole('textbox', { name: 'Ask Loomwell' })
const press = (name: string | RegExp) => page.getByRole('button', { name }).first().click()

it('opens a chat in a window of its own for a click with Ctrl', async () => {
  const chat = page.getByRole('button', { name: /^Summary of the supplier call/ })
  await chat.click({ modifiers: ['Control'] })
  const window = await program.findWindow('Summary of the supplier call')
  expect(await window.getByRole('complementary').count()).toBe(0)
  expect(await chat.getAttribute('aria-current')).toBeNull()
})

it('adds no deployment that is not there, and leads back from it', async () => {
  const { instances } = await roster(page)
  await press('Switch deployment')
  await page.getByRole('menuitem', { name: 'Add Deployment' }).click()
  await page.keyboard.type('http://127.0.0.1:9')
  await page.keyboard.press('Enter')
  await page.getByText('Server could not be found or reached.').waitFor()
  await page.keyboard.press('ControlOrMeta+A')
  await page.keyboard.type(northlight.origin)
  await page.keyboard.press('Enter')
  await composer().waitFor()
  expect((await roster(page)).instances).toEqual(instances)
})

it('shows where something new waits among several deployments, and goes there', async () => {
  await switchTo(page, harbour)
  inbox().send(maria(), maria(), { body: 'The third plug passed.' })
  await press('Switch deployment')
  const other = page.getByRole('menuitem', { name: 'Northlight' })
  await other.getByLabel('Unread notifications').waitFor()
  await other.click()
  await page.getByRole('button', { name: 'Inbox, 1 unread' }).waitFor()
})

it('closes the administration of a deployment that is no longer shown', async () => {
  await press(/^Account menu/)
  await page.getByRole('menuitem', { name: 'Admin' }).click()
  const administration = page.getByRole('region', { name: 'Admin settings' })
  await administration.waitFor()
  await switchTo(page, harbour)
  await administration.waitFor({ state: 'detached' })
  await switchTo(page, northlight)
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
})

it('ends from the account menu where no tray icon does it', async () => {
  await press(/^Account menu/)
  await page.getByRole('menuitem', { name: 'Quit Loomwell' }).click()
  await program.ended
  program = await user.run()
  page = program.page
  await composer().waitFor()
})
