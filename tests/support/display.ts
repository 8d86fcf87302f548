import { spawn } from 'node:child_process'
import { once } from 'node:events'
import type { Readable } from 'node:stream'

/** Gives the program's windows a screen: the one that is there, else a virtual one until `close`. */
export async function openDisplay(): Promise<{ close(): void }> {
  if (process.env.DISPLAY) return { close() {} }
  const server = spawn(
    'Xvfb',
    ['-displayfd', '3', '-screen', '0', '1600x1000x24', '-nolisten', 'tcp'],
    { stdio: ['ignore', 'ignore', 'ignore', 'pipe'] },
  )
  const failed = once(server, 'exit').then(() => {
    throw new Error('Xvfb could not start.')
  })
  failed.catch(() => {
    // It also ends when the tests are done with it.
  })
  const [number] = await Promise.race([once(server.stdio[3] as Readable, 'data'), failed])
  process.env.DISPLAY = `:${String(number).trim()}`
  // Also when the tests end before they close it.
  process.once('exit', () => server.kill())
  return {
    close() {
      delete process.env.DISPLAY
      server.kill()
    },
  }
}
