import { randomBytes } from 'node:crypto'
import {
  closeSync,
  fstatSync,
  fsyncSync,
  mkdirSync,
  openSync,
  readFileSync,
  renameSync,
  rmSync,
  writeFileSync,
  writeSync,
} from 'node:fs'
import { dirname } from 'node:path'
import { parseJson } from '@shared/json/records'
import { wordWriteFailure } from './writeFailure'

export interface JsonFileForm {
  /** Two-space indentation, for files that people read. */
  indented?: boolean
}

/** A disk that is full has room again some time. */
export const RETRY_MS = 5000

const BLOCK_BYTES = 4096

/** The file's content; undefined when it is missing, unreadable or not JSON. */
export function readJsonFile(path: string): unknown {
  try {
    return parseJson(readFileSync(path, 'utf8'))
  } catch {
    return undefined
  }
}

export function writeJsonFile(path: string, value: unknown, form: JsonFileForm = {}): void {
  const text = JSON.stringify(value, null, form.indented ? 2 : undefined)
  try {
    writeWholeFile(path, text)
  } catch (error) {
    if (!overwriteBlock(path, text)) throw error
  }
}

/**
 * A full disk takes no other file, but still what fits into the one block of a small file. Without this, a person who
 * has logged out would be signed in at the next start. A block is written whole or not at all, so that a crash leaves
 * the old text or the new one.
 */
function overwriteBlock(path: string, text: string): boolean {
  // JSON ignores the blanks behind it.
  const block = Buffer.alloc(BLOCK_BYTES, ' ')
  try {
    const file = openSync(path, 'r+')
    try {
      const { size } = fstatSync(file)
      if (Math.max(size, Buffer.byteLength(text)) > BLOCK_BYTES) return false
      // First of all, or a crash could cut the new text off at the old size.
      writeSync(file, block, 0, BLOCK_BYTES - size, size)
      fsyncSync(file)
      block.write(text)
      writeSync(file, block, 0, BLOCK_BYTES, 0)
      fsyncSync(file)
      return true
    } finally {
      closeSync(file)
    }
  } catch {
    return false // The file is new, or its disk takes nothing at all.
  }
}

/**
 * Writes the text so that the file holds either the old content or the new one, whatever happens
 * meanwhile. Only this user can read it. Synchronous, so that changes reach the disk in their order
 * and none is lost when the program ends.
 */
export function writeWholeFile(path: string, text: string): void {
  try {
    mkdirSync(dirname(path), { recursive: true, mode: 0o700 })
    moveIntoPlace(path, text)
  } catch (error) {
    throw wordWriteFailure(error, path)
  }
}

function moveIntoPlace(path: string, text: string) {
  const beside = `${path}.${randomBytes(6).toString('hex')}.tmp`
  const file = openSync(beside, 'wx', 0o600)
  try {
    try {
      writeFileSync(file, text)
      fsyncSync(file)
    } finally {
      closeSync(file)
    }
    renameSync(beside, path)
  } catch (error) {
    rmSync(beside, { force: true })
    throw error
  }
}

/** Has the disk keep that a file was put in place, too. Windows cannot be asked for it. */
export function flushDirectoryOf(path: string): void {
  if (process.platform === 'win32') return
  const directory = openSync(dirname(path), 'r')
  try {
    fsyncSync(directory)
  } finally {
    closeSync(directory)
  }
}
