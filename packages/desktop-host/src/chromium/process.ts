import { spawn, type ChildProcess } from 'node:child_process'
import { once } from 'node:events'
import { readlinkSync } from 'node:fs'
import { connect } from 'node:net'
import { join } from 'node:path'
import type { Readable, Writable } from 'node:stream'
import { text } from 'node:stream/consumers'
import { setTimeout as sleep } from 'node:timers/promises'
import { connectProtocol, type ProtocolConnection } from './protocol'

export interface BrowserProcess {
  protocol: ProtocolConnection
  close(): Promise<void>
}

const CLOSE_TIMEOUT_MS = 5_000
const TAKEOVER_MS = 5_000
const TAKEOVER_RETRY_MS = 200
const LAST_WORDS = 1000
/** Without a display, say, it would refuse again. Whoever hands a start over to another browser ends with 0. */
const REFUSES_TO_START = 1

/** Says the first thing to a browser that has yet to start. It runs once this is answered. */
type Greet = (protocol: ProtocolConnection) => Promise<unknown>

const askVersion: Greet = ({ browser }) => browser.send('Browser.getVersion')

/**
 * Starts a browser that listens to this process alone and ends with it. Right after a program was
 * killed, its old browser may still hold the profile for a moment and swallow the start of a new one.
 */
export async function startBrowserProcess(
  executable: string,
  flags: readonly string[],
  { isDark = false, greet = askVersion } = {},
): Promise<BrowserProcess> {
  const giveUpAt = performance.now() + TAKEOVER_MS
  for (;;) {
    const { child, failure, said } = run(executable, flags, isDark)
    const [, , , output, input] = child.stdio
    const protocol = connectProtocol(output as Writable, input as Readable)
    try {
      await Promise.race([greet(protocol), failure])
      return describe(child, protocol)
    } catch (error) {
      if (child.pid === undefined) throw error
      await sleep(TAKEOVER_RETRY_MS)
      if (child.exitCode === REFUSES_TO_START || performance.now() > giveUpAt)
        throw new Error(`The browser cannot start. It says:\n${said()}`)
    }
  }
}

/** The ground of a window shows before any page is painted, so it has to be dark where the pages are. */
const DARK = { flags: ['--force-dark-mode'], env: { GTK_THEME: 'Adwaita:dark' } }

function run(executable: string, flags: readonly string[], isDark: boolean) {
  const look = isDark ? DARK : { flags: [], env: {} }
  const child = spawn(executable, [...flags, ...look.flags, '--remote-debugging-pipe'], {
    env: {
      // People switch on their screen reader at any time, and the browser looks for one only when it starts.
      // It describes no page until a reader asks, so this costs nobody else anything.
      ACCESSIBILITY_ENABLED: '1',
      ...process.env,
      ...look.env,
      // A crash dump holds what the page held, so it finds no folder.
      CHROME_CONFIG_HOME: '/dev/null',
    },
    stdio: ['ignore', 'ignore', 'pipe', 'pipe', 'pipe'],
    // A group of its own: Ctrl+C in a terminal must not take the windows before the program ends.
    detached: true,
  })
  const failure = new Promise<never>((_resolve, reject) => child.on('error', reject))
  failure.catch(() => {})
  // Only what it says last tells why it cannot start. It goes on talking all its life.
  let lastWords = ''
  child.stderr?.setEncoding('utf8').on('data', (words: string) => {
    lastWords = (lastWords + words).slice(-LAST_WORDS)
  })
  return { child, failure, said: () => lastWords.trim() }
}

function describe(child: ChildProcess, protocol: ProtocolConnection): BrowserProcess {
  return {
    protocol,
    async close() {
      if (child.exitCode !== null || child.signalCode !== null) return
      const ended = once(child, 'exit')
      const force = setTimeout(() => child.kill('SIGKILL'), CLOSE_TIMEOUT_MS)
      protocol.browser.send('Browser.close').catch(() => {
        // It ends before it answers.
      })
      await ended
      clearTimeout(force)
    },
  }
}

export interface Launch {
  executable: string
  flags: readonly string[]
}

/**
 * Where the running browser listens to later launches; on Windows it does elsewhere. To be asked right after its start:
 * a browser on another computer that wakes up with the same home folder takes this mark away.
 */
export function findSocket(profileDirectory: string): string | null {
  try {
    return readlinkSync(join(profileDirectory, 'SingletonSocket'))
  } catch {
    return null
  }
}

/** Has the running browser do what a later launch with the same profile asks for. */
export async function handOver(
  socket: string | null,
  launch: Launch,
  { browser }: ProtocolConnection,
): Promise<void> {
  if (socket && (await tellRunning(socket, launch))) return
  const child = spawn(launch.executable, launch.flags, { stdio: 'ignore', detached: true })
  // With nobody to hand over to it would become a browser itself, and keep the profile from every other.
  const stopWatching = browser.onEnded(() => child.kill('SIGKILL'))
  child.on('exit', stopWatching)
  await new Promise((_resolve, reject) => child.on('error', reject))
}

/**
 * A later launch would say just this to the running browser, and end. Saying it ourselves saves the process.
 * Returns whether the browser has understood.
 */
async function tellRunning(path: string, { executable, flags }: Launch): Promise<boolean> {
  try {
    const socket = connect(path)
    socket.setTimeout(CLOSE_TIMEOUT_MS, () => socket.destroy())
    socket.end(['START', '/', executable, ...flags].join('\0'))
    return (await text(socket)) === 'ACK'
  } catch {
    return false
  }
}
