import { spawn } from 'node:child_process'
import { accessSync, constants, statSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import type { HostApp } from './host'
import { createListeners } from './listeners'
import { HIDDEN, type PlatformParts } from './platform'
import { lockInstance, type InstanceLock } from './instanceLock'
import { SHUTDOWN_LIMIT_MS } from './otherComputers'

export interface ApplicationOptions {
  version: string
  isPackaged: boolean
  startCommand: readonly string[]
  parts: Pick<PlatformParts, 'loginItem' | 'registerLinkScheme'>
  /** Closes every window; whoever follows one hears of it before the shutdown begins. */
  closeWindows: () => Promise<void>
  /** Ends the browser and whatever else runs for the program. */
  endParts: () => Promise<void>
  /** Ends the process; at once and by force if something that never finishes may hold it back. */
  exit: (code: number, isStuck?: boolean) => void
}

export interface Application extends HostApp {
  dataDirectory(): string
  /** Ends the program in order, without asking. */
  end(exitCode?: number): void
  /** Runs last, when another instance may begin already. */
  onEnded(run: () => void): void
}

/** A window that hangs must not cost the parts their own end. */
const WINDOWS_LIMIT_MS = 5_000
const END_SIGNALS = ['SIGTERM', 'SIGINT', 'SIGHUP'] as const

function applicationData(): string {
  if (process.platform === 'darwin') return join(homedir(), 'Library/Application Support')
  if (process.platform === 'win32') {
    return process.env.APPDATA ?? join(homedir(), 'AppData/Roaming')
  }
  return process.env.XDG_CONFIG_HOME || join(homedir(), '.config')
}

/**
 * Some computers of a network lack the folder for passing files that is named for all of them. The browser would not
 * start, but does with the usual one.
 */
function ensureTemporaryFolder() {
  const { TMPDIR } = process.env
  try {
    if (TMPDIR) accessSync(TMPDIR, constants.W_OK | constants.X_OK)
  } catch {
    delete process.env.TMPDIR
  }
}

export function createApplication(options: ApplicationOptions): Application {
  const quitRequested = createListeners<[request: { prevent(): void }]>()
  const ended: (() => void)[] = []
  const shutdown = new Set<{ run: () => void | Promise<void> }>()
  ensureTemporaryFolder()
  let directory: string | null = null
  let lock: Promise<InstanceLock | null> | null = null
  let isEnding = false
  /** The arguments for a start right after this run. */
  let nextLaunch: readonly string[] | null = null

  function dataDirectory(): string {
    if (!directory) throw new Error('The program has not said where its data lives.')
    return directory
  }

  function exit(code: number, isStuck = false) {
    for (const run of ended) {
      try {
        run()
      } catch (error) {
        console.error('[desktop-host] something was left undone at the end of the program:', error)
      }
    }
    if (nextLaunch) launch([...options.startCommand, ...nextLaunch])
    options.exit(code, isStuck)
  }

  async function end(exitCode: number): Promise<void> {
    // A part that never finishes must not keep the ended program in the way of its next start.
    const limit = setTimeout(() => exit(1, true), SHUTDOWN_LIMIT_MS)
    await Promise.race([options.closeWindows(), sleep(WINDOWS_LIMIT_MS)])
    for (const { run } of shutdown) {
      try {
        await run()
      } catch (error) {
        console.error('[desktop-host] a part failed while the program ended:', error)
      }
    }
    await options.endParts()
    await (await lock?.catch(() => null))?.release()
    clearTimeout(limit)
    for (const signal of END_SIGNALS) process.off(signal, endOnSignal)
    exit(exitCode)
  }

  function endOnce(exitCode = 0) {
    if (isEnding) return
    isEnding = true
    void end(exitCode)
  }

  function quit() {
    let isPrevented = false
    const request = {
      prevent() {
        isPrevented = true
      },
    }
    quitRequested.emit(request)
    if (!isPrevented) endOnce()
  }

  /** The system ends the program, or a terminal does: nobody is there to answer a question. */
  function endOnSignal() {
    if (isEnding) options.exit(1, true)
    endOnce()
  }
  for (const signal of END_SIGNALS) process.on(signal, endOnSignal)
  // Whoever started the program with a channel is gone, perhaps even before anything has begun.
  process.once('disconnect', () => endOnce())
  if (process.connected === false) options.exit(0)

  for (const output of [process.stdout, process.stderr]) {
    output.on('error', () => {
      // Whoever started the program no longer reads what it prints.
    })
  }

  const launchArguments = process.argv.slice(2)
  const ownFile = () => statSync(process.argv[1] ?? '', { throwIfNoEntry: false })?.ino
  const ownFileAtStart = ownFile()

  return {
    isPackaged: options.isPackaged,
    version: options.version,
    launchArguments,
    startsHidden: launchArguments.includes(HIDDEN),
    applicationData: applicationData(),
    applicationsFolder: null,
    dataDirectory,
    end: endOnce,
    onEnded: (run) => void ended.push(run),
    setDataDirectory(path) {
      directory = path
    },
    setModelId() {
      // Only Windows knows such an id, and the browser's own windows already carry one.
    },

    registerLinkScheme: options.parts.registerLinkScheme,
    // Links arrive as launch arguments, of the first launch or of a later one.
    onOpenLink: () => () => {},
    async lockSingleInstance(onSecondLaunch) {
      const followLaunch = (later: string[]) => {
        if (isEnding) nextLaunch = later
        else if (!later.includes(HIDDEN)) onSecondLaunch(later)
      }
      lock = lockInstance(dataDirectory(), launchArguments, followLaunch, () => {
        if (!isEnding) quit()
        return isEnding
      })
      return (await lock) !== null && !isEnding
    },
    // Only a Mac activates a program without launching it again.
    onActivate: () => () => {},
    stealFocus() {
      // Showing a window already brings it to the front here.
    },

    isReplaced: () => options.isPackaged && ownFile() !== ownFileAtStart,

    quit,
    onQuitRequest: quitRequested.add,
    onShutdown(run) {
      const entry = { run }
      shutdown.add(entry)
      return () => void shutdown.delete(entry)
    },
    relaunch() {
      // This launch's own arguments were followed already; a link among them works once.
      nextLaunch = []
      endOnce()
    },

    opensAtLogin: options.parts.loginItem.isSet,
    setOpensAtLogin: options.parts.loginItem.set,
  }
}

function launch([command = process.execPath, ...args]: string[]) {
  spawn(command, args, { stdio: 'inherit', detached: true }).unref()
}
