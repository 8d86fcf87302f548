import { fileURLToPath } from 'node:url'
import { findBrowser } from '@loomwell/desktop-host'
import {
  createSampleDeployment,
  type SampleDeployment,
  type SampleDeploymentOptions,
} from '@loomwell/sample-deployment'
import {
  type Browser,
  type BrowserContext,
  chromium,
  type Disposable,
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

interface Entrance {
  /** The name in their e-mail address. */
  person?: string
  /** Whether they come in a browser that has nothing of the program yet. */
  isNew?: boolean
  /** The time on their computer, where it is another one. */
  time?: number
  timezoneId?: string
  /** Gets the page before the program is loaded there. What it returns is taken back after the test. */
  prepare?(page: Page): Promise<Disposable | void>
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

/**
 * Starts a browser for it, unless there is one. People come in the windows that earlier tests have left there, which
 * have the program loaded and compiled already: half of the work of opening it.
 */
export async function openWebSite(
  options?: SampleDeploymentOptions,
  sharedBrowser?: Browser,
): Promise<OpenWebSite> {
  const browser = sharedBrowser ?? (await startBrowser())
  const left = browser.contexts().flatMap((context) => context.pages())
  const deployment = await deployWhere(left[0]?.url(), { ...options, pages: PAGES })
  const { origin } = deployment
  const newOnes = new Set<BrowserContext>()
  const takenBack: (() => Promise<void>)[] = []
  async function openBrowser(isNew = false, hasClock = false) {
    const isFitting = (page: Page) => withClock.has(page.context()) === hasClock
    const found = isNew ? -1 : left.findLastIndex(isFitting)
    const [page] = found < 0 ? [] : left.splice(found, 1)
    if (page) return page
    const context = await browser.newContext({
      permissions: ['clipboard-read', 'clipboard-write'],
      // The sample's provider signs its certificate itself.
      ignoreHTTPSErrors: true,
    })
    if (isNew) newOnes.add(context)
    return context.newPage()
  }
  return {
    deployment,
    async visit() {
      const page = await openBrowser()
      await page.goto(origin)
      await page.getByLabel('Loomwell URL').fill(origin)
      await page.keyboard.press('Enter')
      await page.getByRole('heading', { name: 'Welcome back' }).waitFor()
      return page
    },
    async enter(path = '/', { person = 'maria', prepare, time, timezoneId, isNew } = {}) {
      const hasClock = time !== undefined
      const page = await openBrowser(isNew, hasClock)
      if (hasClock) {
        withClock.add(page.context())
        await page.clock.setSystemTime(time)
      }
      if (timezoneId) {
        const emulation = await page.context().newCDPSession(page)
        await emulation.send('Emulation.setTimezoneOverride', { timezoneId })
        takenBack.push(() => emulation.detach())
      }
      if (!page.url().startsWith(origin)) await page.goto(origin + OUTSIDE)
      await page.evaluate(`Object.assign(localStorage, ${signInTo(deployment, person)})`)
      const preparation = await prepare?.(page)
      if (preparation) takenBack.push(() => preparation.dispose())
      await page.goto(origin + path)
      if (path === '/') await page.getByRole('textbox', { name: 'Ask Loomwell' }).waitFor()
      return page
    },
    async close() {
      deployment.faults.clear()
      // Some of their pages are closed already.
      await Promise.allSettled(takenBack.map((takeBack) => takeBack()))
      await Promise.all(
        browser.contexts().map(async (context) => {
          if (!sharedBrowser || newOnes.has(context) || !(await tidyUp(context, origin)))
            await context.close()
        }),
      )
      if (!sharedBrowser) await browser.close()
      await deployment.close()
    },
  }
}

/** Something of the deployment where nothing of the program runs. */
const OUTSIDE = '/v1/health'

/** Nothing takes a clock away again: whoever needs one, too, gets such a window. */
const withClock = new WeakSet<BrowserContext>()

/** Takes away what a test has left in a browser. Returns whether the next one can have it. */
async function tidyUp(context: BrowserContext, origin: string): Promise<boolean> {
  const [page, ...others] = context.pages()
  if (!page) return false
  try {
    await Promise.all(others.map((other) => other.close()))
    page.removeAllListeners()
    await page.unrouteAll()
    await page.goto(origin + OUTSIDE, { timeout: 10_000 })
    await page.mouse.move(-1, -1)
    await page.setViewportSize({ width: 1280, height: 720 })
    await context.clearCookies()
    const hasClock = await page.evaluate<boolean>(
      `localStorage.clear(), sessionStorage.clear(), '__pwClock' in globalThis`,
    )
    return hasClock === withClock.has(context)
  } catch {
    // The deployment is gone, or the page hangs.
    return false
  }
}

/** Browsers know the program's files by the address of the deployment before. Somebody else may have taken it. */
const deployWhere = (url: string | undefined, options: SampleDeploymentOptions) =>
  createSampleDeployment({ ...options, port: url ? Number(new URL(url).port) : 0 }).catch(() =>
    createSampleDeployment(options),
  )

/** What the program has kept in the browser of somebody who has signed in. */
function signInTo({ data, origin, sessions }: SampleDeployment, name: string) {
  const person = data.people.find(({ email }) => email.startsWith(`${name}@`))
  if (!person) throw new Error(`Nobody is called ${name}.`)
  return JSON.stringify({
    'loomwell.baseUrl.v1': origin,
    'loomwell.auth.v1': JSON.stringify({ ...sessions.signIn(person.id), origin }),
  })
}
