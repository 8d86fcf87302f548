import { dirname } from 'node:path'
import openWithSystem from 'open'
import type { HostLinks } from './host'

/** The system's opener reports a refusal within this time; it may live on as the opened program. */
const REFUSAL_MS = 2_000

async function open(target: string): Promise<void> {
  const opener = await openWithSystem(target)
  await new Promise<void>((resolve, reject) => {
    const settle = (code: number | null) => {
      clearTimeout(timer)
      if (code) reject(new Error(`The system could not open ${target}`))
      else resolve()
    }
    const timer = setTimeout(() => settle(0), REFUSAL_MS)
    if (opener.exitCode !== null) settle(opener.exitCode)
    else opener.once('exit', settle)
  })
}

/** `showInFolder` selects a file in the desktop's file manager; without it the folder is opened. */
export const createLinks = (showInFolder?: (path: string) => Promise<void>): HostLinks => ({
  open,
  async revealFile(path) {
    try {
      if (showInFolder) return await showInFolder(path)
    } catch {
      // No file manager listens; the folder itself still opens.
    }
    await open(dirname(path))
  },
})
