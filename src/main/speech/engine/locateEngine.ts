/*
 * Builds the engine's path inside the resources folder and returns it only if it exists; otherwise
 * the error's wording depends on whether the app is packaged.
 */
import { existsSync } from 'node:fs'
import { join } from 'node:path'

/** The speech engine's program, which ships beside this one. */
export function locateEngine(resources: string, isPackaged: boolean): string {
  const path = join(resources, 'transcription-core')
  if (existsSync(path)) return path
  throw new Error(
    isPackaged
      ? `transcription-core binary not found at ${path}. The packaged app is missing the bundled sidecar.`
      : 'The speech engine is not built yet. Run: npm run build',
  )
}
