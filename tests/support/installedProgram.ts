import { execFileSync, spawn } from 'node:child_process'
import {
  chmodSync,
  chownSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  writeFileSync,
} from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { findBrowser } from '@loomwell/desktop-host'
import type { Page } from 'playwright-core'
import { makePackage } from '../../scripts/package.mjs'
import type { ReleaseKeys } from '../../scripts/releaseKeys.mjs'
import { connectToBrowser, isMainWindow, portFileOf, WITHIN_REACH } from './browser'
import { openSession } from './desktopSession'
import { eventually } from './eventually'
import { showOutput } from './showOutput'

/** Releases refuse to run as root, as which CI runs the tests. */
const SOMEBODY = process.getuid?.() === 0 ? { uid: 65_534, gid: 65_534 } : {}

/** Then it takes no updates. */
export const NO_KEYS: ReleaseKeys = { publicKey: '', privateKeys: [] }

/** What people install, in a folder of its own, with a desktop session and a home for one person. */
export interface InstalledProgram {
  /** Holds everything of this installation. */
  folder: string
  packageFile: string
  /** What the program keeps for the person. */
  dataDirectory: string
  start(...launchArguments: string[]): void
  isRunning(): boolean
  /** The program's window, as soon as there is one. */
  openedWindow(): Promise<Page>
  /** Before the program starts again by itself: `openedWindow` then waits for the new one. */
  expectRestart(): void
  /** Ends the program, whichever version runs, and waits until it is gone. */
  end(): Promise<void>
  remove(): Promise<void>
}

export async function installProgram(keys: ReleaseKeys = NO_KEYS): Promise<InstalledProgram> {
  const folder = mkdtempSync(join(tmpdir(), 'installed-'))
  chmodSync(folder, 0o755)
  const packageFile = await makePackage(join(folder, 'release'), 'stable', keys, 'none')
  const root = join(folder, 'root')
  install(packageFile, root)

  const home = join(folder, 'home')
  mkdirSync(home, { mode: 0o700 })
  if (SOMEBODY.uid) chownSync(home, SOMEBODY.uid, SOMEBODY.gid)
  const browser = join(folder, 'browser')
  writeFileSync(
    browser,
    `#!/bin/sh\nexec ${findBrowser()} --no-sandbox ${WITHIN_REACH.join(' ')} "$@"\n`,
    { mode: 0o755 },
  )
  const profile = join(home, 'app.loomwell.desktop/browser')
  const session = await openSession(home, SOMEBODY)

  /** The new version isn't the child of the old one. */
  const running = () =>
    readdirSync('/proc').flatMap((id) => {
      try {
        const command = readFileSync(`/proc/${id}/cmdline`, 'utf8')
        return command.startsWith(`${folder}/`) ? [Number(id)] : []
      } catch {
        return []
      }
    })
  async function end() {
    const asked = new Set<number>()
    await eventually(() => {
      for (const id of running()) if (!asked.has(id)) process.kill(id)
      for (const id of running()) asked.add(id)
      if (running().length > 0) throw new Error('The program is still there.')
    })
  }

  return {
    folder,
    packageFile,
    dataDirectory: join(home, 'app.loomwell.desktop'),
    start(...launchArguments) {
      rmSync(portFileOf(profile), { force: true })
      const { PATH, DISPLAY, PULSE_SERVER, TESTS_RUN_BY } = process.env
      const program = spawn(join(root, 'usr/bin/loomwell'), launchArguments, {
        ...SOMEBODY,
        stdio: ['ignore', 'pipe', 'pipe'],
        env: {
          ...session.env,
          PATH,
          DISPLAY,
          PULSE_SERVER,
          TESTS_RUN_BY,
          LOOMWELL_BROWSER: browser,
        },
      })
      showOutput(program)
    },
    async openedWindow() {
      const windows = await connectToBrowser(profile)
      return eventually(() => {
        const pages = windows.contexts().flatMap((context) => context.pages())
        const page = pages.find(isMainWindow)
        if (page) return page
        throw new Error('There is no window yet.')
      })
    },
    isRunning: () => running().length > 0,
    expectRestart: () => rmSync(portFileOf(profile)),
    end,
    async remove() {
      await end()
      await session.end()
      rmSync(folder, { recursive: true, force: true, maxRetries: 10 })
    },
  }
}

/** As `apt` does, but without the packages that it would bring along. */
function install(packageFile: string, root: string) {
  const records = join(root, 'var/lib/dpkg')
  for (const name of ['info', 'updates']) mkdirSync(join(records, name), { recursive: true })
  writeFileSync(join(records, 'status'), '')
  const force = ['not-root', 'depends', 'bad-path', 'unsafe-io'].map((what) => `--force-${what}`)
  execFileSync('dpkg', [`--root=${root}`, ...force, '--install', packageFile], { stdio: 'ignore' })
}
