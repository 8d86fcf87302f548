import { fileURLToPath } from 'node:url'
import { findBrowser } from '@loomwell/desktop-host'
import {
  createSampleDeployment,
  type SampleDeployment,
  type SampleDeploymentOptions,
} from '@loomwell/sample-deployment'
import { type Browser, type BrowserContextOptions, chromium, type Page } from 'playwright-core'
import { findOnPath } from '../../scripts/setup.mjs'

const PAGES = fileURLToPath(new URL('../../dist/renderer', import.meta.url))

/** A deployment that serves the built user interface, and people who open it in their browsers. */
export interface WebSite {
  deployment: SampleDeployment
  /** The page as somebody sees it who was never there. */
  visit(where?: Pick<BrowserContextOptions, 'timezoneId'>): Promise<Page>
}

export interface OpenWebSite extends WebSite {
  close(): Promise<void>
}

/** The same engine with nothing around its pages, which does the same tests with half of the work. */
const BARE_BROWSER = 'chromium-headless-shell'

export const startBrowser = (): Promise<Browser> =>
  chromium.launch({
    executablePath: findOnPath([BARE_BROWSER]) ?? findBrowser() ?? undefined,
    args: process.getuid?.() === 0 ? ['--no-sandbox'] : [],
  })

/** Starts a browser for it, unless there is one. */
export async function openWebSite(
  options?: SampleDeploymentOptions,
  sharedBrowser?: Browser,
): Promise<OpenWebSite> {
  const deployment = await createSampleDeployment({ ...options, pages: PAGES })
  const browser = sharedBrowser ?? (await startBrowser())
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
    async close() {
      if (sharedBrowser) await Promise.all(browser.contexts().map((context) => context.close()))
      else await browser.close()
      await deployment.close()
    },
  }
}
