import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { fileURLToPath } from 'node:url'
import type { Browser, Page } from 'playwright-core'
import type { PublicRoster } from '@shared/bridge'
import { connectToBrowser, isMainWindow, portFileOf, WITHIN_REACH } from '../support/browser'
import { openDisplay } from '../support/display'
import { eventually } from '../support/eventually'
import { showOutput } from '../support/showOutput'

const PROGRAM = fileURLToPath(new URL('../../dist/main/index.js', import.meta.url))

/** The built program in a process of its own, with its windows within reach of a test. */
export interface RunningProgram {
  /** The page of the main window. */
  page: Page
  /** The pages of its windows, the newest last. */
  pages(): Page[]
  /** The window with this title, also a dialog or a preview. */
  findWindow(title: string): Promise<Page>
  /** Lets go of the windows: as long as a test holds them, each believes that it has the focus. */
  release(): Promise<void>
  /** Takes hold of them again. Returns the page of the main window. */
  takeHold(): Promise<Page>
  /** Resolves when the program has ended, by whatever. */
  ended: Promise<unknown>
  /** Ends the program as the system does, and waits until it is gone. */
  quit(): Promise<void>
  /** Ends the program without a warning, as a crash does. */
  kill(): Promise<void>
}

export interface UserOfProgram {
  /** Where the program keeps what belongs to this user. */
  dataDirectory: string
  run(...launchArguments: string[]): Promise<RunningProgram>
  /** Opens a link that belongs to the program, as the system does: the one that runs already follows it. */
  openLink(link: string): Promise<void>
  /** Ends what still runs and forgets everything. */
  close(): Promise<void>
}

/**
 * Someone with a screen, and with nothing of Loomwell on their disk yet. Taking hold of the windows slows
 * a start, so who measures one leaves the program alone for a moment.
 */
export async function createUser({
  leaveAloneMs = 0,
  program = PROGRAM,
  browserArguments = [] as string[],
} = {}): Promise<UserOfProgram> {
  const display = await openDisplay()
  const home = await mkdtemp(join(tmpdir(), 'program-'))
  const dataDirectory = join(home, 'app.loomwell.desktop.dev')
  const running = new Set<() => Promise<void>>()

  function launch(launchArguments: string[]) {
    const launched = spawn(process.execPath, [program, ...launchArguments], {
      stdio: ['ignore', 'pipe', 'pipe'],
      env: {
        ...process.env,
        // Node.js would read certificates of this workplace before it runs anything.
        NODE_EXTRA_CA_CERTS: undefined,
        XDG_CONFIG_HOME: home,
        XDG_DATA_HOME: home,
        LOOMWELL_BROWSER_ARGUMENTS: [...WITHIN_REACH, ...browserArguments].join(' '),
      },
    })
    showOutput(launched)
    return launched
  }

  async function run(...launchArguments: string[]): Promise<RunningProgram> {
    const profile = join(dataDirectory, 'browser')
    await rm(portFileOf(profile), { force: true })
    const process_ = launch(launchArguments)
    const ended = once(process_, 'exit')
    async function end(signal: 'SIGTERM' | 'SIGKILL') {
      running.delete(quit)
      process_.kill(signal)
      await ended
    }
    const quit = () => end('SIGTERM')
    running.add(quit)
    await sleep(leaveAloneMs)
    let browser: Browser
    const windows = () => browser.contexts().flatMap((context) => context.pages())
    const pages = () => windows().filter(isMainWindow)
    async function takeHold() {
      browser = await connectToBrowser(profile)
      return eventually(() => {
        const [main] = pages()
        if (main) return main
        throw new Error('The program has opened no window.')
      })
    }
    const page = await takeHold()
    return {
      page,
      pages,
      findWindow: (title) =>
        eventually(async () => {
          const titles = await Promise.all(windows().map((window) => window.title()))
          const window = windows()[titles.indexOf(title)]
          if (window) return window
          throw new Error(`No window is titled ${title}, but there are: ${titles.join(', ')}`)
        }),
      release: () => browser.close(),
      takeHold,
      ended,
      quit,
      kill: () => end('SIGKILL'),
    }
  }

  return {
    dataDirectory,
    run,
    async openLink(link) {
      await once(launch([link]), 'exit')
    },
    async close() {
      for (const quit of running) await quit()
      display.close()
      await rm(home, { recursive: true, force: true, maxRetries: 10 })
    },
  }
}

/** Runs a named command as the page does. */
export const invoke = (page: Page, command: string, args: object = {}): Promise<unknown> =>
  page.evaluate(([name, values]) => Reflect.get(globalThis, 'loomwell').invoke(name, values), [
    command,
    args,
  ] as const)

export const roster = (page: Page): Promise<PublicRoster> =>
  page.evaluate(() => Reflect.get(globalThis, 'loomwell').instances.list())

/** Presses a button that closes its dialog, which may be gone before the browser has told of the click. */
export async function closeDialog(dialog: Page, button: string): Promise<void> {
  const closed = dialog.waitForEvent('close')
  dialog
    .getByRole('button', { name: button, exact: true })
    .click()
    .catch(() => undefined)
  await closed
}
