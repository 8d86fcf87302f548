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

/**
 * Writes the value so that the file holds either the old content or the new one, whatever happens
 * meanwhile. Only this user can read it. Synchronous, so that changes reach the disk in their order
 * and none is lost when the program ends.
 */
export function writeJsonFile(path: string, value: unknown, form: JsonFileForm = {}): void {
  mkdirSync(dirname(path), { recursive: true, mode: 0o700 })
  const beside = `${path}.${randomBytes(6).toString('hex')}.tmp`
  try {
    const file = openSync(beside, 'wx', 0o600)
    try {
      writeFileSync(file, JSON.stringify(value, null, form.indented ? 2 : undefined))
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
