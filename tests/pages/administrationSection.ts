import type { Page } from 'playwright-core'
import type { WebSite } from './webPage'

/** Opens a section of the administration as somebody who may do everything there. */
export async function openSection(site: WebSite, section: string): Promise<Page> {
  const page = await site.enter(`/admin?section=${section}`, { person: 'admin' })
  await page.getByRole('heading', { name: 'Admin settings' }).waitFor()
  return page
}

export const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true })
export const notice = (page: Page) => page.locator('.settings-notice')
