import { randomBytes } from 'node:crypto'
import { realpath, rename, rm, stat, writeFile } from 'node:fs/promises'
import { dirname, join } from 'node:path'

/**
 * Writes a file where a person keeps it. What stood there before goes only when the new content is
 * whole: a disk that is full or was unplugged costs neither.
 */
export async function replaceFile(path: string, content: string | Uint8Array): Promise<void> {
  const target = await realpath(path).catch(() => path)
  const former = await stat(target).catch(() => null)
  const beside = join(dirname(target), `.${randomBytes(6).toString('hex')}.tmp`)
  try {
    await writeFile(beside, content, { flag: 'wx', mode: former?.mode, flush: true })
    await rename(beside, target)
  } catch (error) {
    await rm(beside, { force: true })
    throw error
  }
}
