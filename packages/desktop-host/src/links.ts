import { dirname } from 'node:path'
import type { HostLinks } from './host'
import type { PlatformParts } from './platform'

/** The system's opener reports a refusal within this time; it may live on as the opened program. */
const REFUSAL_MS = 2_000

async function open(target: string): Promise<void> {
  const { default: openWithSystem } = await import('open')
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

export const createLinks = ({ showInFolder }: Pick<PlatformParts, 'showInFolder'>): HostLinks => ({
  // Parsed, so that the system's opener reads the same address as the program did.
  open: (url) => open(new URL(url).href),
  // Without a file manager that listens, the folder itself still opens.
  revealFile: (path) => showInFolder(path).catch(() => open(dirname(path))),
})
