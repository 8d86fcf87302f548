import { createSampleDeployment, type SampleDeployment } from '@loomwell/sample-deployment'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { signIn } from '../support/signIn'
import { createUser, type UserOfProgram } from './runProgram'

let deployment: SampleDeployment
let user: UserOfProgram
beforeAll(async () => {
  ;[deployment, user] = await Promise.all([createSampleDeployment(), createUser()])
})
afterAll(async () => {
  await user.close()
  await deployment.close()
})

async function openStep(page: Page, step: string) {
  await page.keyboard.press('Control+k')
  await page.keyboard.type('Workflows')
  await page.getByRole('option', { name: /^Workflows/ }).click()
  await page.getByRole('link', { name: 'File supplier invoices', exact: true }).click()
  await page.getByRole('button', { name: `Select ${step}` }).focus()
  await page.keyboard.press('Enter')
}

it('keeps the last word typed into a step, although the program ends at once', async () => {
  const program = await user.run(`--deployment=${deployment.origin}`)
  await signIn(program.page)
  await openStep(program.page, 'Find new invoices')
  await program.page.getByLabel('Label').fill('First words')
  await program.page.getByLabel('Label').fill('Last words')
  await program.quit()

  const { page } = await user.run()
  await page.getByRole('textbox', { name: 'Ask Loomwell' }).waitFor()
  await openStep(page, 'Last words')
  expect(await page.getByLabel('Label').inputValue()).toBe('Last words')
})
