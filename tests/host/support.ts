import { mkdir, mkdtemp, readdir, readFile, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import {
  createDesktopHost,
  type DesktopHost,
  type HostWindow,
  type PageSource,
} from '@loomwell/desktop-host'
import type { Browser, Page } from 'playwright-core'
import { build } from 'vite'
import { connectToBrowser, WITHIN_REACH } from '../support/browser'
import { openDisplay, type Display } from '../support/display'
import { eventually } from '../support/eventually'

const at = (path: string) => fileURLToPath(new URL(path, import.meta.url))

export const PAGE_ORIGIN = 'http://app.host-test.localhost'

/** Where its frames get documents from. */
export const DOCUMENTS = 'http://documents.host-test.localhost/'

const WINDOW_SIZE = { width: 800, height: 600 }

export interface TestHost {
  host: DesktopHost
  display: Display
  /** What the windows show. */
  pages: PageSource
  /** The data directory, gone after the tests. */
  directory: string
  /** A window with the fixture's page. */
  openWindow(path?: string): Promise<HostWindow>
  /** Runs an expression in the window's page and answers its value. */
  run(window: Pick<HostWindow, 'send'>, expression: string): Promise<unknown>
  /** A window's page, or the page with a title, in the hands of a person: real clicks and keys. */
  drive<Result>(page: HostWindow | string, act: (page: Page) => Promise<Result>): Promise<Result>
  close(options?: { keepData?: boolean }): Promise<void>
}

/** The real host with a real browser, one for a whole test file. */
export async function startHost(
  applicationData = tmpdir(),
  ...browserArguments: string[]
): Promise<TestHost> {
  const display = await openDisplay()
  await mkdir(applicationData, { recursive: true })
  const directory = await mkdtemp(join(applicationData, 'host-'))
  let ended = () => {}
  const host = createDesktopHost({
    name: 'host-test',
    productName: 'Host test',
    mainWindowMinSize: WINDOW_SIZE,
    version: '1.0.0',
    isPackaged: false,
    browser: process.env.LOOMWELL_BROWSER,
    browserArguments: [...WITHIN_REACH, ...browserArguments],
    exit: () => ended(),
  })
  host.app.setDataDirectory(directory)
  const pages: PageSource = {
    directory: at('fixture/pages'),
    contentSecurityPolicy:
      "default-src 'self' 'unsafe-inline' 'unsafe-eval' blob:; connect-src *; img-src *; frame-src * blob:",
    framedPages: { [DOCUMENTS]: 'sandbox allow-scripts' },
    bridgeScript: await buildBridgeScript(),
  }
  host.windows.servePages(pages)
  const run = createRunner(host)

  async function drive<Result>(wanted: HostWindow | string, act: (page: Page) => Promise<Result>) {
    const browser = await connectToBrowser(join(directory, 'browser'))
    try {
      return await act(await findPage(browser, wanted))
    } finally {
      await browser.close()
    }
  }

  /** Windows do not show their ids, so a window's page says who it is. */
  async function findPage(browser: Browser, wanted: HostWindow | string): Promise<Page> {
    const isTitle = typeof wanted === 'string'
    if (!isTitle) await run(wanted, `void (window.driven = ${wanted.id})`)
    return eventually(async () => {
      for (const page of browser.contexts().flatMap((context) => context.pages())) {
        if (isTitle && (await page.title()) === wanted) return page
        if (!isTitle && (await page.evaluate('window.driven')) === wanted.id) return page
      }
      throw new Error('There is no such page.')
    })
  }

  return {
    host,
    display,
    pages,
    directory,
    run,
    drive,
    async openWindow(path) {
      const window = host.windows.create(WINDOW_SIZE)
      await window.loadPage(path)
      return window
    },
    async close({ keepData = false } = {}) {
      await new Promise<void>((resolve) => {
        ended = resolve
        host.app.quit()
      })
      display.close()
      if (!keepData) await rm(directory, { recursive: true, force: true, maxRetries: 10 })
    },
  }
}

async function buildBridgeScript(): Promise<string> {
  const built = await build({
    configFile: false,
    logLevel: 'warn',
    build: {
      write: false,
      minify: false,
      lib: { entry: at('fixture/bridgeScript.js'), formats: ['iife'], name: 'bridge' },
    },
  })
  const [result] = Array.isArray(built) ? built : []
  const [chunk] = result?.output ?? []
  if (chunk?.type !== 'chunk') throw new Error('The bridge script was not built.')
  return chunk.code
}

interface RunResult {
  value?: unknown
  error?: string
}

function createRunner({ bridge }: DesktopHost): TestHost['run'] {
  const running = new Map<number, (result: RunResult) => void>()
  bridge.on('ran', (_caller, id, result) => running.get(Number(id))?.(result as RunResult))
  return async (window, expression) => {
    const id = running.size
    const { value, error } = await new Promise<RunResult>((resolve) => {
      running.set(id, resolve)
      window.send('run', id, expression)
    })
    if (error) throw new Error(error)
    return value
  }
}

/** The ids of all processes that were started with these words. */
export async function processesWith(...words: string[]): Promise<string[]> {
  const ids = (await readdir('/proc')).filter((name) => /^\d+$/.test(name))
  const commands = await Promise.all(
    ids.map((id) => readFile(`/proc/${id}/cmdline`, 'utf8').catch(() => '')),
  )
  return ids.filter((_id, at) => words.every((word) => commands[at]?.includes(word)))
}
