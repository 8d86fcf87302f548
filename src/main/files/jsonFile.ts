import { randomBytes } from 'node:crypto'
import {
  closeSync,
  fsyncSync,
  mkdirSync,
  openSync,
  readFileSync,
  renameSync,
  rmSync,
  statSync,
  writeFileSync,
  writeSync,
} from 'node:fs'
import { dirname } from 'node:path'
import { parseJson } from '@shared/json/records'
import { isDiskFull, wordWriteFailure } from './writeFailure'

export interface JsonFileForm {
  /** Two-space indentation, for files that people read. */
  indented?: boolean
}

/** A disk that is full has room again some time. */
export const RETRY_MS = 5000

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
    if (!isDiskFull(error) || !overwrite(path, text)) throw error
  }
}

/**
 * A full disk still takes what fits into the blocks that the file has already. Without this, a person who has logged
 * out would be signed in at the next start. JSON ignores the blanks that hide the rest of a longer text.
 */
function overwrite(path: string, text: string): boolean {
  const { size, blocks } = statSync(path, { throwIfNoEntry: false }) ?? { size: 0, blocks: 0 }
  const length = Buffer.byteLength(text)
  if (length > blocks * 512) return false
  const file = openSync(path, 'r+')
  try {
    writeSync(file, text + ' '.repeat(Math.max(0, size - length)))
    fsyncSync(file)
    return true
  } catch {
    return false // Some file systems never write where something stands.
  } finally {
    closeSync(file)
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
