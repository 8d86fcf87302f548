import { createSampleDeployment, type SampleDeployment } from '@loomwell/sample-deployment'
import { afterAll, beforeAll, expect, it, vi } from 'vitest'
import { signIn } from '../support/signIn'
import { createUser, type RunningProgram, type UserOfProgram } from './runProgram'

let deployment: SampleDeployment
let user: UserOfProgram
let program: RunningProgram
beforeAll(async () => {
  ;[deployment, user] = await Promise.all([createSampleDeployment(), createUser()])
  program = await user.run(`--deployment=${deployment.origin}`)
})
afterAll(async () => {
  await user.close()
  await deployment.close()
})

it('shows a document in a window of its own, with a chat about it, and leads back from links', async () => {
  const { page } = program
  await signIn(page)
  await page.keyboard.press('Control+k')
  await page.keyboard.type('launch plan')
  await page.getByRole('option', { name: 'Launch plan.md' }).first().click()
  await page.getByRole('button', { name: 'Fullscreen' }).click({ modifiers: ['Control'] })
  const window = await vi.waitUntil(() => program.pages().find((each) => each !== page))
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
})
