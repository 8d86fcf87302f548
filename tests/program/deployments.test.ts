import { createSampleDeployment, type SampleDeployment } from '@loomwell/sample-deployment'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { signIn } from '../support/signIn'
import { createUser, roster, type UserOfProgram } from './runProgram'

let deployment: SampleDeployment
let user: UserOfProgram
beforeAll(async () => {
  deployment = await createSampleDeployment()
  user = await createUser()
})
afterAll(async () => {
  await user.close()
  await deployment.close()
})

/** The workspace has taken the place of a screen. */
const gone = (page: Page, heading: string) =>
  page.getByRole('heading', { name: heading }).waitFor({ state: 'detached' })

async function connectAndSignIn(page: Page) {
  await page.getByLabel('Loomwell URL').fill(deployment.origin)
  await page.getByRole('button', { name: 'Continue' }).click()
  await signIn(page)
}

it('connects, signs in, and finds the session again when the deployment comes back', async () => {
  const first = await user.run()
  await connectAndSignIn(first.page)
  const kept = await first.page.evaluate<string[]>('Object.keys(localStorage)')
  expect(kept).not.toContain('loomwell.auth.v1')
  await first.quit()

  await deployment.goDown()
  const { page } = await user.run()
  await page.getByText('Checking your session').waitFor()
  await page.getByRole('button', { name: 'Back from connecting' }).click()
  await page.getByText('Your saved session is still here.').waitFor()
  // The program remembers whose address it is.
  await page.getByText(deployment.settings.name, { exact: true }).waitFor()
  await deployment.comeBack()
  await page.getByRole('button', { name: 'Try again' }).click()
  await gone(page, 'Unable to connect')
  await gone(page, 'Checking your session')
  expect((await roster(page)).activeIdentity?.email).toBe('maria@northlight.example')
})
