import { randomUUID } from 'node:crypto'
import { constants as C } from 'node:fs'
import { mkdir, open, unlink, type FileHandle } from 'node:fs/promises'
import { join } from 'node:path'
import { at, removeFiles, TEMPORARY_DIRECTORY } from '../files'
import { CommandRefusal } from './refusal'

const OUTPUT = /^outputs-[0-9a-f-]{36}\.txt$/
/** For agents at work, and for a person who comes back to the chat some days later. */
const KEPT_MS = 7 * 24 * 60 * 60_000

/** Takes what a command prints after the preview. */
export interface OutputFile {
  readonly path: string
  append(bytes: Uint8Array): Promise<void>
  /** Keeps the file if something was written to it. */
  close(): Promise<void>
}

export async function createOutputFile(): Promise<OutputFile> {
  const { directory, path } = await openOutputDirectory()
  const name = `outputs-${randomUUID()}.txt`
  let isEmpty = true
  try {
    await removeFiles(directory, OUTPUT, ({ mtimeMs }) => mtimeMs < Date.now() - KEPT_MS)
    const file = await open(at(directory, name), 'wx', 0o600)
    return {
      path: join(path, name),
      async append(bytes) {
        isEmpty = false
        await file.writeFile(bytes)
      },
      async close() {
        try {
          if (isEmpty) await unlink(at(directory, name))
          else await file.sync()
        } finally {
          await file.close()
          await directory.close()
        }
      },
    }
  } catch (error) {
    await directory.close()
    throw error
  }
}

/** The usual directory belongs to whoever came first on this machine; others get one of their own. */
async function openOutputDirectory(): Promise<{ directory: FileHandle; path: string }> {
  const user = process.getuid?.()
  for (const name of ['loomwell', `loomwell-${user}`]) {
    const path = join(TEMPORARY_DIRECTORY, name)
    await mkdir(path, { mode: 0o700 }).catch(() => undefined)
    const flags = C.O_RDONLY | C.O_DIRECTORY | C.O_NOFOLLOW
    const directory = await open(path, flags).catch(() => null)
    if (!directory) continue
    const { mode, uid } = await directory.stat()
    if (uid === user && (mode & 0o077) === 0) return { directory, path }
    await directory.close()
  }
  throw new CommandRefusal('unsafe_output_directory')
}
