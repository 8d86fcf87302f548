import { randomUUID } from 'node:crypto'
import { constants as C, type Stats } from 'node:fs'
import { link, lstat, open, readdir, rename, unlink, type FileHandle } from 'node:fs/promises'
import { at, pathOf } from './confinedFolder'
import { LocalFileError, systemCodeOf } from './errors'

/** Without O_NONBLOCK, a named pipe that nobody writes to would hold one of the few file threads for ever. */
const EXISTING = C.O_RDONLY | C.O_NOFOLLOW | C.O_NONBLOCK
const NEW = C.O_WRONLY | C.O_CREAT | C.O_EXCL | C.O_NOFOLLOW
const UNFINISHED = /^\.loomwell-[0-9a-f-]{36}\.tmp$/
const GONE = ' (deleted)'
const ATTEMPTS = 3
const CHUNK = 65_536

/**
 * Runs with a file of the directory that has this one name. `read` may run again, when somebody saves the file
 * by replacing it meanwhile.
 */
export async function readEntry<T>(
  parent: FileHandle,
  name: string,
  read: (file: FileHandle, found: Stats) => Promise<T>,
  attempts = ATTEMPTS,
): Promise<T> {
  const file = await open(at(parent, name), EXISTING)
  try {
    const found = await file.stat()
    if (!found.isFile()) throw new LocalFileError('not_regular_file')
    if (found.nlink > 1) {
      // A file that is just being created has its temporary name, too, and keeps it when the program is killed.
      await removeUnfinished(parent, ({ ino }) => ino === found.ino)
      if ((await file.stat()).nlink > 1) throw new LocalFileError('hard_link_not_allowed')
    }
    const result = await read(file, found)
    // The one link that was counted may lie outside, if the name in here was removed just before. Asked after
    // the read, the kernel surely knows.
    const path = await pathOf(file)
    if (!path.endsWith(name.endsWith(GONE) ? GONE + GONE : GONE)) return result
  } finally {
    await file.close()
  }
  if (attempts === 1) throw new LocalFileError('stale_content')
  return readEntry(parent, name, read, attempts - 1)
}

/** The whole content. The size is only a first guess: the file may grow while it is read. */
export const readWhole = (parent: FileHandle, name: string, limit: number): Promise<Buffer> =>
  readEntry(parent, name, async (file, { size }) => {
    if (size > limit) throw new LocalFileError('file_too_large_for_inline_read')
    const chunks: Buffer[] = []
    for (let total = 0, next = size + 1; ; next = CHUNK) {
      const { bytesRead, buffer } = await file.read(Buffer.allocUnsafe(next), 0, next, null)
      if (bytesRead === 0) return Buffer.concat(chunks, total)
      total += bytesRead
      if (total > limit) throw new LocalFileError('file_too_large_for_inline_read')
      chunks.push(buffer.subarray(0, bytesRead))
    }
  })

/** Creates a file complete or not at all, and never replaces one. */
export async function createEntry<T>(
  parent: FileHandle,
  name: string,
  fill: (file: FileHandle) => Promise<T>,
): Promise<T> {
  if (await lstat(at(parent, name)).catch(() => null))
    throw new LocalFileError('destination_exists')
  return withTemporary(parent, fill, async (temporary) => {
    try {
      await link(at(parent, temporary), at(parent, name))
    } catch (error) {
      if (!['EPERM', 'ENOTSUP', 'ENOSYS'].includes(String(systemCodeOf(error)))) throw error
      // No hard links here (exFAT, some network drives): take the name first, then replace our own empty file.
      await (await open(at(parent, name), NEW, 0o600)).close()
      await rename(at(parent, temporary), at(parent, name))
    }
  })
}

/** Replaces a file's content in one step, unless it is no longer the old one. */
export async function replaceEntry(
  parent: FileHandle,
  name: string,
  old: Buffer,
  bytes: Buffer,
): Promise<void> {
  const { gid, mode, uid } = await readEntry(parent, name, async (_, found) => found)
  const fill = async (file: FileHandle) => {
    await file.writeFile(bytes)
    // Only the administrator may give files away; a group of one's own can be kept.
    await file.chown(uid, gid).catch(() => file.chown(-1, gid).catch(() => undefined))
    await file.chmod(mode & 0o777)
  }
  await withTemporary(parent, fill, async (temporary) => {
    await requireUnchanged(parent, name, old)
    await rename(at(parent, temporary), at(parent, name))
  })
}

/** Removes a file, unless it is no longer the old one. */
export async function removeEntry(parent: FileHandle, name: string, old: Buffer): Promise<void> {
  await requireUnchanged(parent, name, old)
  await unlink(at(parent, name))
  await flushDirectory(parent)
}

/** Another program may have saved the file since it was read. */
async function requireUnchanged(parent: FileHandle, name: string, old: Buffer) {
  const now = await readWhole(parent, name, old.length).catch(() => null)
  if (!now?.equals(old)) throw new LocalFileError('stale_content')
}

async function withTemporary<T>(
  parent: FileHandle,
  fill: (file: FileHandle) => Promise<T>,
  place: (temporary: string) => Promise<void>,
): Promise<T> {
  const temporary = `.loomwell-${randomUUID()}.tmp`
  const file = await open(at(parent, temporary), NEW, 0o600)
  let result: T
  try {
    try {
      result = await fill(file)
      await file.sync()
    } finally {
      await file.close()
    }
    await place(temporary)
  } finally {
    await unlink(at(parent, temporary)).catch(() => undefined)
  }
  await flushDirectory(parent)
  return result
}

/** Some file systems cannot flush a directory. */
const flushDirectory = (folder: FileHandle) => folder.sync().catch(() => undefined)

/** Removes temporary files that a killed run left behind. */
export const removeUnfinished = (
  folder: FileHandle,
  isOurs: (file: Stats) => boolean = ({ mtimeMs }) => mtimeMs < performance.timeOrigin,
): Promise<void> => removeFiles(folder, UNFINISHED, isOurs)

/** Removes the files of the directory that have such a name, if they are what is meant. */
export async function removeFiles(
  folder: FileHandle,
  names: RegExp,
  isMeant: (file: Stats) => boolean,
): Promise<void> {
  for (const name of await readdir(at(folder))) {
    if (!names.test(name)) continue
    const file = await lstat(at(folder, name)).catch(() => null)
    if (file && isMeant(file)) await unlink(at(folder, name)).catch(() => undefined)
  }
}
