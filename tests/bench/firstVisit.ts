import type { SampleDeployment } from '@loomwell/sample-deployment'
import type { Page } from 'playwright-core'

/** Pages show what they showed before until something changes: here a colleague writes to the person. */
export async function makeNextVisitFirst(page: Page, { data }: SampleDeployment) {
  const [person, colleague] = data.people
  if (!person || !colleague) throw new Error('Nobody is there to write.')
  data.inbox.send(person, colleague, { body: 'Look again.' })
  // Until the page has heard of it.
  await page.waitForTimeout(300)
}
