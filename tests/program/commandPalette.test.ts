import { createSampleDeployment, type SampleDeployment } from '@loomwell/sample-deployment'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { signIn } from '../support/signIn'
import { createUser, roster, type RunningProgram, type UserOfProgram } from './runProgram'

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

it('offers nothing but documents in the window of a document', async () => {
  const { page, findWindow } = program
  await page.keyboard.press('Control+k')
  await page.keyboard.type('launch plan')
  await page
    .getByRole('group', { name: 'Files' })
    .getByRole('option')
    .click({ modifiers: ['Control'] })
  const window = await findWindow('Launch plan, first quarter')

  await window.keyboard.press('Control+k')
  const groups = window.getByRole('dialog', { name: 'Command palette' }).getByRole('group')
  expect(await groups.allTextContents()).toEqual([expect.stringMatching(/^Recent/)])
  await window.keyboard.type('reseller prices')
  await groups.filter({ hasText: 'Files' }).getByRole('option').waitFor()
  await window.keyboard.press('Enter')
  await window.getByRole('heading', { name: 'Reseller prices' }).first().waitFor()
})

it('adds a deployment, and leaves it only when somebody presses Enter twice', async () => {
  const { page } = program
  const activeName = async () => {
    const { instances, activeId } = await roster(page)
    return instances.find(({ id }) => id === activeId)?.displayName
  }
  await page.keyboard.press('Control+k')
  await page.keyboard.type('add deployment')
  await page.keyboard.press('Enter')
  await page.getByLabel('Loomwell URL').fill(harbour.origin)
  await page.keyboard.press('Enter')
  await signIn(page)
  await expect.poll(activeName).toBe('Harbour')

  await page.keyboard.press('Control+k')
  await page.keyboard.type('northlight')
  // These rows come last: afterwards the arrow keys lead where they are meant to.
  await page.getByRole('group', { name: 'Contents' }).getByRole('option').first().waitFor()
  const question = page.getByRole('option').getByText('Press Enter again to switch')
  await page.keyboard.down('Enter')
  await question.waitFor()
  // Held down, the key is no second answer, and another row takes the question back.
  await page.keyboard.down('Enter')
  await page.keyboard.up('Enter')
  expect(await question.count()).toBe(1)
  await page.keyboard.press('ArrowDown')
  expect(await question.count()).toBe(0)
  await page.keyboard.press('ArrowUp')
  await page.keyboard.press('Enter')
  await page.keyboard.press('Enter')
  await expect.poll(activeName).toBe('Northlight')
})
