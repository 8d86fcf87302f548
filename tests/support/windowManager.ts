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
  // What it hears while it starts waits for the next event, so a window opened then might never show.
  await eventually(async () => {
    await run('xdotool', ['set_num_desktops', '1'])
    const { stdout } = await run('xdotool', ['get_num_desktops'])
    if (stdout.trim() !== '1') throw new Error('The window manager is still starting.')
  })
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
