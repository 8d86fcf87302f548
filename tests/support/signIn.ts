import { SAMPLE_PASSWORD, type SampleDeployment } from '@loomwell/sample-deployment'
import type { Page } from 'playwright-core'

/** Signs somebody in to the sample deployment on screen, and waits for their workspace. */
export async function signIn(page: Page, email = 'maria@northlight.example') {
  await page.getByLabel('Email').fill(email)
  await page.getByLabel('Password').fill(SAMPLE_PASSWORD)
  await page.keyboard.press('Enter')
  await page.getByRole('textbox', { name: 'Ask Loomwell' }).waitFor()
}

/** Goes to another deployment, and signs in there if nobody has yet. */
export async function switchTo(page: Page, { origin, settings }: SampleDeployment) {
  const choice = (name: string) => page.getByRole('menuitem', { name })
  await page.getByRole('button', { name: 'Switch deployment' }).click()
  await choice('Add Deployment').waitFor()
  if ((await choice(settings.name).count()) > 0) return choice(settings.name).click()
  await choice('Add Deployment').click()
  await page.getByLabel('Loomwell URL').fill(origin)
  await page.keyboard.press('Enter')
  await signIn(page)
}
