import { spawn, type ChildProcess } from 'node:child_process'
import { randomInt } from 'node:crypto'
import { once } from 'node:events'
import type { Readable } from 'node:stream'
import { setTimeout as sleep } from 'node:timers/promises'

const ATTEMPTS = 3

export interface Display {
  /** Answers nobody for a moment, as on a busy machine. A person's own screen always does. */
  stall(ms: number): Promise<void>
  close(): void
}

/**
 * Gives the program's windows a screen: the one that is there, else a virtual one until `close`. Half the work of that
 * is a graphics card in software, which the program's browser doesn't use in tests.
 */
export async function openDisplay({ hasCard = !process.env.VITEST } = {}): Promise<Display> {
  if (process.env.DISPLAY) return { stall: sleep, close() {} }
  const { name, server } = await startServer(hasCard)
  process.env.DISPLAY = name
  // Also when the tests end before they close it.
  const kill = () => void server.kill()
  process.once('exit', kill)
  return {
    async stall(ms) {
      server.kill('SIGSTOP')
      await sleep(ms)
      server.kill('SIGCONT')
    },
    close() {
      delete process.env.DISPLAY
      process.off('exit', kill)
      kill()
    },
  }
}

/**
 * Nobody had this display just before: a program that has lost its own looks for it under the same name,
 * and would go on among the windows of another test.
 */
async function startServer(
  hasCard: boolean,
  attempt = 1,
): Promise<{ name: string; server: ChildProcess }> {
  const name = `:${randomInt(1000, 60_000)}`
  // Without "-noreset", it begins anew whenever its last window or visitor is gone.
  const basics = ['-displayfd', '3', '-noreset', '-screen', '0', '1600x1000x24', '-nolisten', 'tcp']
  const server = spawn('Xvfb', [name, ...basics, ...(hasCard ? [] : ['-extension', 'GLX'])], {
    stdio: ['ignore', 'ignore', 'ignore', 'pipe'],
  })
  const isReady = await Promise.race([
    once(server.stdio[3] as Readable, 'data').then(() => true),
    once(server, 'exit').then(() => false),
  ])
  if (isReady) return { name, server }
  if (attempt === ATTEMPTS) throw new Error('Xvfb could not start.')
  return startServer(hasCard, attempt + 1)
}
