import { execFile, spawn } from 'node:child_process'
import { promisify } from 'node:util'
import { eventually } from './eventually'

const run = promisify(execFile)

/** Gives the windows on this display frames and the focus, from the first one on. */
export async function startWindowManager(): Promise<{ stop(): void }> {
  const manager = spawn('openbox', { stdio: 'ignore' })
  // Only a running window manager knows the answer.
  await eventually(() => run('xdotool', ['get_num_desktops']))
  return { stop: () => void manager.kill() }
}
