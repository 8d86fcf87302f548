import { fileURLToPath } from 'node:url'
import { findBrowser } from '@loomwell/desktop-host'
import {
  createSampleDeployment,
  type SampleDeployment,
  type SampleDeploymentOptions,
} from '@loomwell/sample-deployment'
import { type BrowserContextOptions, chromium, type Page } from 'playwright-core'

const PAGES = fileURLToPath(new URL('../../dist/renderer', import.meta.url))

/** A deployment that serves the built user interface, and people who open it in their browsers. */
export interface WebSite {
  deployment: SampleDeployment
  /** The page as somebody sees it who was never there. */
  visit(where?: Pick<BrowserContextOptions, 'timezoneId'>): Promise<Page>
  /** Everybody who came closes their pages, which go on working otherwise. */
  leave(): Promise<void>
  close(): Promise<void>
}

export async function openWebSite(options?: SampleDeploymentOptions): Promise<WebSite> {
  const deployment = await createSampleDeployment({ ...options, pages: PAGES })
  const browser = await chromium.launch({
    executablePath: findBrowser() ?? undefined,
    args: process.getuid?.() === 0 ? ['--no-sandbox'] : [],
  })
  return {
    deployment,
    async visit(where) {
      const context = await browser.newContext({
        ...where,
        permissions: ['clipboard-read', 'clipboard-write'],
        // The sample's provider signs its certificate itself.
        ignoreHTTPSErrors: true,
      })
      const page = await context.newPage()
      await page.goto(deployment.origin)
      await page.getByLabel('Loomwell URL').fill(deployment.origin)
      await page.keyboard.press('Enter')
      await page.getByRole('heading', { name: 'Welcome back' }).waitFor()
      return page
    },
    async leave() {
      await Promise.all(browser.contexts().map((context) => context.close()))
    },
    async close() {
      await browser.close()
      await deployment.close()
    },
  }
}
