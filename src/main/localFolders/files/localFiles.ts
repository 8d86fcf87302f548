/*
 * Carries out what an agent asks for in one connected folder or in the temporary directory.
 * Arguments are checked first; then the path is split into names, the parent directory is opened,
 * and its handle and the last name go to the functions that touch the entry. Digests tie calls
 * together: the one from a read lets a later edit or delete notice that the content has changed.
 * Both folders stay open until close, and a set remembers which directories have been cleared of
 * leftovers.
 */
import { createHash } from 'node:crypto'
import { mkdtemp, open, rm, type FileHandle } from 'node:fs/promises'
import { join } from 'node:path'
import { safeInteger, wholeNumber } from '@shared/json/checks'
import { ConfinedFolder } from './confinedFolder'
import {
  createEntry,
  readEntry,
  readWhole,
  removeEntry,
  removeUnfinished,
  replaceEntry,
} from './entries'
import { LocalFileError, toLocalFileError } from './errors'
import { readLines, type PageText } from './filePage'
import { parseLocalPath, TEMPORARY_DIRECTORY } from './localPath'
import { isSha256, isWellFormed, replaceOnce, sha256 } from './text'

/**
 * Bounds what is held in memory as a whole, so it applies to read, write, edit and also delete,
 * which compares the content. Pages and copies have limits of their own.
 */
const MAX_EDIT_BYTES = 64 * 1024 ** 2
const MAX_PAGE_LINES = 2000

/** The members stand in this order in what agents read. */
interface ChangedFile {
  /**
   * The path as the agent gave it, not the resolved one.
   */
  path: string
  sha256: string
  bytes: number
}

interface FilePage extends PageText {
  path: string
  offset: number
  limit: number
  next_offset: number | null
}

interface StagedSource {
  bytes: number
  content: AsyncIterable<Uint8Array>
  /**
   * Has to be called even after the content was read to its end, since the stream does not close
   * the file.
   */
  discard(): Promise<void>
}

interface FileCopy {
  sha256: string
  /**
   * Inclusive: a copy of exactly this size is accepted.
   */
  maxBytes: number
  signal?: AbortSignal
}

/**
 * What an agent can do with the files of one folder. Paths come from the agent, relative to the folder or
 * absolute in the temporary directory. Every refusal is a `LocalFileError` and leaves the folder unchanged.
 */
export interface LocalFiles {
  /** The folder's real path. */
  readonly root: string
  close(): Promise<void>
  isStillThere(): Promise<boolean>
  /** Runs with the open folder itself; rejects when another one took its place. */
  useRoot<T>(run: (root: FileHandle) => Promise<T>): Promise<T>

  read(path: unknown): Promise<{ bytes: Buffer; sha256: string }>
  size(path: unknown): Promise<number>
  readPage(path: unknown, range: ReadRange, signal?: AbortSignal): Promise<FilePage>

  /** Creates a file; an existing one stays. */
  write(path: unknown, content: unknown): Promise<ChangedFile>
  /** Creates a file from bytes that must have this digest. */
  copyIn(
    path: unknown,
    content: Iterable<Uint8Array> | AsyncIterable<Uint8Array>,
    copy: FileCopy,
  ): Promise<ChangedFile>
  /** Replaces one exact text that stands there only once. Without a digest any content will do. */
  edit(path: unknown, edit: TextEdit): Promise<ChangedFile>
  delete(path: unknown, expected: unknown): Promise<Pick<ChangedFile, 'path' | 'sha256'>>
  /** A private copy that stays as it is while it is sent. Nothing of it is left when the program is killed. */
  stage(path: unknown, copy: FileCopy): Promise<StagedSource>
}

interface ReadRange {
  offset?: unknown
  limit?: unknown
}

interface TextEdit {
  expected?: unknown
  oldText: unknown
  newText: unknown
}

export async function openLocalFiles(path: string): Promise<LocalFiles> {
  const folder = await ConfinedFolder.open(path)
  const temporary = await ConfinedFolder.open(TEMPORARY_DIRECTORY)
  /** Directories in which nothing of an earlier run is left. */
  const cleared = new Set<bigint>()

  async function requireFolder() {
    if (!(await folder.isStillThere())) throw new LocalFileError('file_not_found')
  }

  async function inParent<T>(
    given: unknown,
    run: (parent: FileHandle, name: string, path: string) => Promise<T>,
  ): Promise<T> {
    const { isTemporary, names } = parseLocalPath(given, temporary.path)
    // The temporary directory stays usable when the connected folder has been replaced.
    if (!isTemporary) await requireFolder()
    return (isTemporary ? temporary : folder).inParent(names, (parent, name) =>
      run(parent, name, String(given)),
    )
  }

  const toChange: typeof inParent = (given, run) =>
    inParent(given, async (parent, name, known) => {
      // As bigint, because inode numbers may exceed what a number holds exactly.
      const { ino } = await parent.stat({ bigint: true })
      // Once for each directory is enough: only files older than this process are removed, so
      // unfinished ones of this run stay.
      if (!cleared.has(ino)) await removeUnfinished(parent)
      cleared.add(ino)
      return run(parent, name, known)
    })

  return {
    root: folder.path,
    async close() {
      await Promise.all([folder.close(), temporary.close()])
    },
    isStillThere: () => folder.isStillThere(),
    async useRoot(run) {
      await requireFolder()
      return folder.use(run)
    },

    read: (given) =>
      inParent(given, async (parent, name) => {
        const bytes = await readWhole(parent, name, MAX_EDIT_BYTES)
        return { bytes, sha256: sha256(bytes) }
      }),
    size: (given) =>
      inParent(given, (parent, name) => readEntry(parent, name, async (_, { size }) => size)),
    async readPage(given, { limit = 200, offset = 1 }, signal) {
      if (!safeInteger(1)(offset) || !wholeNumber(1, MAX_PAGE_LINES)(limit)) {
        throw new LocalFileError('invalid_read_range')
      }
      const range = { offset, limit }
      return inParent(given, async (parent, name, known) => {
        // May run twice when the file is replaced meanwhile. That works because readLines starts
        // again at byte 0 with an empty page.
        const page = await readEntry(parent, name, (file) => readLines(file, range, signal))
        const { content, has_more, returned } = page
        const next_offset = has_more ? offset + returned : null
        return { path: known, content, offset, limit, returned, has_more, next_offset }
      })
    },

    async write(given, content) {
      if (!isWellFormed(content) || content.includes('\0')) {
        throw new LocalFileError('invalid_content')
      }
      const bytes = Buffer.from(content)
      return toChange(given, async (parent, name, known) => {
        // Measured after encoding, as one character can take several bytes.
        if (bytes.length > MAX_EDIT_BYTES) throw new LocalFileError('content_too_large')
        await createEntry(parent, name, (file) => file.writeFile(bytes))
        return { path: known, sha256: sha256(bytes), bytes: bytes.length }
      })
    },
    async copyIn(given, content, copy) {
      if (!isSha256(copy.sha256)) throw new LocalFileError('invalid_digest')
      return toChange(given, async (parent, name, known) => {
        // The name appears only after copyTo has accepted size and digest; a rejection drops the
        // temporary file.
        const bytes = await createEntry(parent, name, (file) => copyTo(file, content, copy))
        return { path: known, sha256: copy.sha256, bytes }
      })
    },
    async edit(given, { expected, newText, oldText }) {
      // An empty newText is fine and deletes the old text; an empty oldText would match
      // everywhere.
      if (!isWellFormed(oldText) || !isWellFormed(newText) || oldText === '') {
        throw new LocalFileError('invalid_edit')
      }
      if (expected !== undefined && !isSha256(expected)) throw new LocalFileError('invalid_edit')
      return toChange(given, async (parent, name, known) => {
        const old = await readWhole(parent, name, MAX_EDIT_BYTES)
        if (expected !== undefined && sha256(old) !== expected) {
          throw new LocalFileError('stale_content')
        }
        const bytes = replaceOnce(old, oldText, newText)
        if (bytes.length > MAX_EDIT_BYTES) throw new LocalFileError('content_too_large')
        // Compares the file with old once more just before the rename, so a save made since the
        // read gives stale_content.
        await replaceEntry(parent, name, old, bytes)
        return { path: known, sha256: sha256(bytes), bytes: bytes.length }
      })
    },
    async delete(given, expected) {
      if (!isSha256(expected)) throw new LocalFileError('invalid_digest')
      // Not toChange: deleting creates no temporary file.
      return inParent(given, async (parent, name, known) => {
        const bytes = await readWhole(parent, name, MAX_EDIT_BYTES)
        if (sha256(bytes) !== expected) throw new LocalFileError('stale_content')
        await removeEntry(parent, name, bytes)
        return { path: known, sha256: expected }
      })
    },

    async stage(given, copy) {
      if (!isSha256(copy.sha256)) throw new LocalFileError('invalid_digest')
      return inParent(given, async (parent, name) => {
        let staged: FileHandle | undefined
        try {
          const bytes = await readEntry(parent, name, async (source, { size }) => {
            // Refuses early. copyTo counts again, because the file may grow while it is copied.
            if (size > copy.maxBytes) throw new LocalFileError('content_too_large')
            // On a second attempt the first copy is given up here; otherwise its handle would stay
            // open.
            await staged?.close()
            staged = await openNameless(temporary.path)
            // readEntry still needs the source after this and closes it itself, hence autoClose is
            // off.
            return copyTo(staged, source.createReadStream({ start: 0, autoClose: false }), copy)
          })
          return stagedSource(staged, bytes)
        } catch (error) {
          await staged?.close()
          throw error
        }
      })
    },
  }
}

function stagedSource(file: FileHandle | undefined, bytes: number): StagedSource {
  if (!file) throw new LocalFileError('operation_failed')
  // Copying left the handle's position at the end. Without an explicit start, a copy of 11 bytes
  // would be read from byte 11 and seem empty.
  const content = file.createReadStream({ start: 0, autoClose: false })
  return { bytes, content, discard: () => file.close() }
}

/** A file that only its handle leads to. */
async function openNameless(directory: string): Promise<FileHandle> {
  const folder = await mkdtemp(join(directory, 'loomwell-transfer-'))
  try {
    // The await matters: without it, the directory would be removed while the file is still being
    // opened.
    return await open(join(folder, 'source'), 'wx+', 0o600)
  } finally {
    // Takes away the name; the content lives on until the handle is closed.
    await rm(folder, { recursive: true, force: true })
  }
}

/** Fills the file; returns its size. Rejects when these are not the bytes that were announced. */
async function copyTo(
  file: FileHandle,
  content: Iterable<Uint8Array> | AsyncIterable<Uint8Array>,
  { maxBytes, sha256: expected, signal }: FileCopy,
): Promise<number> {
  const digest = createHash('sha256')
  let total = 0
  try {
    for await (const chunk of content) {
      if (signal?.aborted) throw new LocalFileError('operation_failed')
      total += chunk.length
      // Counted before writing, so the file does not grow beyond maxBytes.
      if (total > maxBytes) throw new LocalFileError('content_too_large')
      digest.update(chunk)
      // On a handle this writes at the current position, so the chunks follow one another.
      await file.writeFile(chunk)
    }
  } catch (error) {
    throw toLocalFileError(error)
  }
  // Known only after the last chunk, when the file is already filled. Callers must throw it away
  // on rejection.
  if (digest.digest('hex') !== expected) throw new LocalFileError('stale_source')
  return total
}
