import { randomBytes } from 'node:crypto'
import {
  closeSync,
  fsyncSync,
  mkdirSync,
  openSync,
  readFileSync,
  renameSync,
  rmSync,
  writeFileSync,
} from 'node:fs'
import { dirname } from 'node:path'
import { parseJson } from '@shared/json/records'

export interface JsonFileForm {
  /** Two-space indentation, for files that people read. */
  indented?: boolean
}

/** The file's content; undefined when it is missing, unreadable or not JSON. */
export function readJsonFile(path: string): unknown {
  try {
    return parseJson(readFileSync(path, 'utf8'))
  } catch {
    return undefined
  }
}

export const writeJsonFile = (path: string, value: unknown, form: JsonFileForm = {}): void =>
  writeWholeFile(path, JSON.stringify(value, null, form.indented ? 2 : undefined))

/**
 * Writes the text so that the file holds either the old content or the new one, whatever happens
 * meanwhile. Only this user can read it. Synchronous, so that changes reach the disk in their order
 * and none is lost when the program ends.
 */
export function writeWholeFile(path: string, text: string): void {
  mkdirSync(dirname(path), { recursive: true, mode: 0o700 })
  const beside = `${path}.${randomBytes(6).toString('hex')}.tmp`
  try {
    const file = openSync(beside, 'wx', 0o600)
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
