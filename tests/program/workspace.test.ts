import {
  createSampleDeployment,
  SAMPLE_PASSWORD,
  type SampleDeployment,
} from '@loomwell/sample-deployment'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, it, vi } from 'vitest'
import { createUser, invoke, roster, type RunningProgram, type UserOfProgram } from './runProgram'

let northlight: SampleDeployment
let harbour: SampleDeployment
let user: UserOfProgram
let program: RunningProgram
beforeAll(async () => {
  ;[northlight, harbour, user] = await Promise.all([
    createSampleDeployment(),
    createSampleDeployment(),
    createUser(),
  ])
  program = await user.run(`--deployment=${northlight.origin}`)
})
afterAll(async () => {
  await user.close()
  await Promise.all([northlight.close(), harbour.close()])
})

const composer = (page: Page) => page.getByRole('textbox', { name: 'Message' })

async function signIn(page: Page) {
  await page.getByLabel('Email').fill('maria@northlight.example')
  await page.getByLabel('Password').fill(SAMPLE_PASSWORD)
  await page.getByRole('button', { name: 'Sign in with email' }).click()
  await composer(page).waitFor()
}

/** Calls an operation of the program as the page does. */
const ask = (page: Page, path: [area: string, operation: string], argument: unknown) =>
  page.evaluate(
    ([[area, operation], value]) => Reflect.get(globalThis, 'loomwell')[area][operation](value),
    [path, argument] as const,
  )

it('keeps what somebody has begun to write on each deployment', async () => {
  const { page } = program
  await signIn(page)
  await composer(page).fill('Ask Ines about the plug')
  await ask(page, ['instances', 'add'], { baseUrl: harbour.origin })
  await signIn(page)
  await composer(page).fill('Ships in March')

  const [first, second] = (await roster(page)).instances
  await ask(page, ['instances', 'switch'], first?.id)
  await vi.waitFor(async () =>
    expect(await composer(page).inputValue()).toBe('Ask Ines about the plug'),
  )
  await ask(page, ['instances', 'switch'], second?.id)
  await vi.waitFor(async () => expect(await composer(page).inputValue()).toBe('Ships in March'))
})

it('shows a chat in a window of its own until its person signs out', async () => {
  const { page } = program
  const { activeIdentity } = await roster(page)
  const conversation = harbour.data.chats.conversations.find(
    ({ user_id, scoped_loomwell_path }) => user_id === activeIdentity?.id && !scoped_loomwell_path,
  )
  await ask(page, ['chatWindow', 'open'], conversation?.id)
  const window = await vi.waitUntil(() => program.pages().find((each) => each !== page), 20_000)
  await composer(window).waitFor()
  expect(await window.title()).toBe(conversation?.title)

  await invoke(page, 'loomwell_auth_clear_refresh_token')
  await vi.waitFor(() => expect(program.pages()).toHaveLength(1), 20_000)
})
