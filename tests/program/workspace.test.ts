import { createSampleDeployment, type SampleDeployment } from '@loomwell/sample-deployment'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, it, vi } from 'vitest'
import { signIn, switchTo } from '../support/signIn'
import { createUser, type RunningProgram, type UserOfProgram } from './runProgram'

let northlight: SampleDeployment
let harbour: SampleDeployment
let user: UserOfProgram
let program: RunningProgram
beforeAll(async () => {
  ;[northlight, harbour, user] = await Promise.all([
    createSampleDeployment(),
    createSampleDeployment({ name: 'Harbour' }),
    createUser(),
  ])
  program = await user.run(`--deployment=${northlight.origin}`)
  await signIn(program.page)
})
afterAll(async () => {
  await user.close()
  await Promise.all([northlight.close(), harbour.close()])
})

const composer = (page: Page) => page.getByRole('textbox', { name: 'Ask Loomwell' })
const reader = (page: Page) => page.getByRole('complementary', { name: 'Document reader' })
const press = (page: Page, name: string) => page.getByRole('button', { name }).first().click()
const choose = (page: Page, name: string) => page.getByRole('menuitem', { name }).click()

async function logOut(page: Page) {
  await press(page, 'Account menu')
  await choose(page, 'Log out')
  await page.getByRole('dialog').getByRole('button', { name: 'Log out' }).click()
}

const showsDraft = (page: Page, text: string) =>
  vi.waitFor(async () => expect(await composer(page).inputValue()).toBe(text))

it('keeps what somebody has begun on each deployment, also when one of them ends their sign-in', async () => {
  const { page } = program
  await composer(page).fill('Ask Ines about the plug')
  await page.keyboard.press('Control+k')
  await page.keyboard.type('launch plan')
  await page.getByRole('option', { name: 'Launch plan.md' }).first().click()
  await reader(page).waitFor()

  await switchTo(page, harbour)
  await showsDraft(page, '')
  expect(await reader(page).count()).toBe(0)
  await composer(page).fill('Ships in March')

  await switchTo(page, northlight)
  await showsDraft(page, 'Ask Ines about the plug')
  await reader(page).waitFor()

  const [maria] = harbour.data.people
  harbour.sessions.revokeUser(maria?.id ?? '')
  await switchTo(page, harbour)
  await page.getByRole('heading', { name: 'Welcome back' }).waitFor()
  await signIn(page)
  await showsDraft(page, 'Ships in March')
  await composer(page).fill('')
  await switchTo(page, northlight)
})

it('lets go of the sessions that somebody has left, however often they switch', async () => {
  const { page } = program
  const tools = await page.context().newCDPSession(page)
  await tools.send('Performance.enable')
  /** A session that is still held has its listeners. */
  async function listeners(): Promise<number> {
    await tools.send('HeapProfiler.collectGarbage')
    const { metrics } = await tools.send('Performance.getMetrics')
    return metrics.find(({ name }) => name === 'JSEventListeners')?.value ?? Infinity
  }
  async function leaveAndReturn(times: number) {
    for (let i = 0; i < times; i += 1) {
      await switchTo(page, harbour)
      await showsDraft(page, '')
      await switchTo(page, northlight)
      await showsDraft(page, 'Ask Ines about the plug')
    }
  }
  await composer(page).fill('Ask Ines about the plug')
  await leaveAndReturn(2)
  const before = await listeners()
  await leaveAndReturn(8)
  await expect.poll(listeners).toBeLessThan(before + 8)
})

it('shows a chat in a window of its own until its person signs out, and nothing of them to the next', async () => {
  const { page } = program
  const title = (await page.locator('.conversation-title').last().textContent()) ?? ''
  await page.getByText(title).click({ modifiers: ['Control'] })
  const window = await vi.waitUntil(() => program.pages().find((each) => each !== page))
  await composer(window).waitFor()
  expect(await window.title()).toBe(title)

  await logOut(page)
  await vi.waitFor(() => expect(program.pages()).toHaveLength(1))
  await signIn(page, 'tomas@northlight.example')
  await page.getByText('Partner price').waitFor()
  await showsDraft(page, '')
  expect(await page.getByText(title).count()).toBe(0)
  await logOut(page)
  await signIn(page)
})
