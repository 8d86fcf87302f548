import { SAMPLE_PASSWORD } from '@loomwell/sample-deployment'
import type { Page } from 'playwright-core'

/** Signs somebody in to the sample deployment on screen, and waits for their workspace. */
export async function signIn(page: Page, email = 'maria@northlight.example') {
  await page.getByLabel('Email').fill(email)
  await page.getByLabel('Password').fill(SAMPLE_PASSWORD)
  await page.keyboard.press('Enter')
  await page.getByRole('textbox', { name: 'Ask Loomwell' }).waitFor()
}
