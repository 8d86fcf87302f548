import { execFile, spawn } from 'node:child_process'
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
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

/** Puts them side by side, on workspaces that `i3-msg` can change. */
export async function startTilingManager(): Promise<{ stop(): void }> {
  const folder = mkdtempSync(join(tmpdir(), 'i3-'))
  const config = join(folder, 'config')
  writeFileSync(config, 'font monospace 8\n')
  const manager = spawn('i3', ['-c', config], { stdio: 'ignore' })
  await eventually(() => run('i3-msg', ['workspace 1']))
  return {
    stop() {
      manager.kill()
      rmSync(folder, { recursive: true })
    },
  }
}
