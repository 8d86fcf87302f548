import { fileURLToPath } from 'node:url'
import { findBrowser } from '@loomwell/desktop-host'
import {
  createSampleDeployment,
  type SampleDeployment,
  type SampleDeploymentOptions,
} from '@loomwell/sample-deployment'
import {
  type Browser,
  type BrowserContextOptions,
  chromium,
  type LaunchOptions,
  type Page,
} from 'playwright-core'
import { findOnPath } from '../../scripts/setup.mjs'
import { COMPILE_ONCE } from '../support/browser'

export const PAGES = fileURLToPath(new URL('../../dist/renderer', import.meta.url))

/** A deployment that serves the built user interface, and people who open it in their browsers. */
export interface WebSite {
  deployment: SampleDeployment
  /** The page as somebody sees it who was never there. */
  visit(): Promise<Page>
  /** A page of the workspace as somebody opens it who is signed in already: Maria, unless another one is named. */
  enter(path?: string, how?: Entrance): Promise<Page>
}

interface Entrance extends Pick<BrowserContextOptions, 'timezoneId'> {
  /** The name in their e-mail address. */
  person?: string
  /** Gets the page before anything of the program has been loaded there. */
  prepare?(page: Page): Promise<unknown>
}

export interface OpenWebSite extends WebSite {
  close(): Promise<void>
}

/** The same engine with nothing around its pages, which does the same tests with half of the work. */
const BARE_BROWSER = 'chromium-headless-shell'

export const startBrowser = (options?: LaunchOptions): Promise<Browser> =>
  chromium.launch({
    executablePath: findOnPath([BARE_BROWSER]) ?? findBrowser() ?? undefined,
    args: [...COMPILE_ONCE, ...(process.getuid?.() === 0 ? ['--no-sandbox'] : [])],
    ...options,
  })

/** Starts a browser for it, unless there is one. */
export async function openWebSite(
  options?: SampleDeploymentOptions,
  sharedBrowser?: Browser,
): Promise<OpenWebSite> {
  const deployment = await createSampleDeployment({ ...options, pages: PAGES })
  const browser = sharedBrowser ?? (await startBrowser())
  async function openBrowser(where?: BrowserContextOptions) {
    const context = await browser.newContext({
      ...where,
      permissions: ['clipboard-read', 'clipboard-write'],
      // The sample's provider signs its certificate itself.
      ignoreHTTPSErrors: true,
    })
    return context.newPage()
  }
  return {
    deployment,
    async visit() {
      const page = await openBrowser()
      await page.goto(deployment.origin)
      await page.getByLabel('Loomwell URL').fill(deployment.origin)
      await page.keyboard.press('Enter')
      await page.getByRole('heading', { name: 'Welcome back' }).waitFor()
      return page
    },
    async enter(path = '/', { person = 'maria', prepare, ...where } = {}) {
      const page = await openBrowser(where)
      await page.goto(`${deployment.origin}/v1/health`)
      await page.evaluate(`Object.assign(localStorage, ${signInTo(deployment, person)})`)
      await prepare?.(page)
      await page.goto(deployment.origin + path)
      if (path === '/') await page.getByRole('textbox', { name: 'Ask Loomwell' }).waitFor()
      return page
    },
    async close() {
      if (sharedBrowser) await Promise.all(browser.contexts().map((context) => context.close()))
      else await browser.close()
      await deployment.close()
    },
  }
}

/** What the program has kept in the browser of somebody who has signed in. */
function signInTo({ data, origin, sessions }: SampleDeployment, name: string) {
  const person = data.people.find(({ email }) => email.startsWith(`${name}@`))
  if (!person) throw new Error(`Nobody is called ${name}.`)
  return JSON.stringify({
    'loomwell.baseUrl.v1': origin,
    'loomwell.auth.v1': JSON.stringify({ ...sessions.signIn(person.id), origin }),
  })
}
