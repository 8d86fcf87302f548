import { mkdirSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

/**
 * Makes a folder that only this user can read, named by the time. Of two previews in the same
 * millisecond the second takes the next free one, so that closing one never empties the other.
 */
export function createPreviewFolder(now: number): string {
  mkdirSync(tmpdir(), { recursive: true })
  for (let time = now; ; time += 1) {
    const path = join(tmpdir(), `loomwell-preview-${time}`)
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
export function removePreviewFolder(path: string): void {
  try {
    rmSync(path, { recursive: true, force: true })
  } catch {
    // The system clears its temporary files by itself.
  }
}
