import { mkdirSync, rmSync } from 'node:fs'
import { join } from 'node:path'

/**
 * Makes a folder that only this user can read, named by the time. Of two previews in the same
 * millisecond the second takes the next free one, so that closing one never empties the other.
 */
export function createPreviewFolder(directory: string, now: number): string {
  mkdirSync(directory, { recursive: true, mode: 0o700 })
  for (let time = now; ; time += 1) {
    const path = join(directory, `loomwell-preview-${time}`)
    try {
      mkdirSync(path, { mode: 0o700 })
      return path
    } catch (error) {
      if (!isTaken(error)) throw error
    }
  }
}

const isTaken = (error: unknown) =>
  error instanceof Error && 'code' in error && error.code === 'EEXIST'

/** Synchronous, so that nothing is left when the program ends at the same time. */
export function removePreviews(path: string): void {
  try {
    rmSync(path, { recursive: true, force: true })
  } catch {
    // The next start tries again.
  }
}
