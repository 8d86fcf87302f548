import {
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  writeFileSync,
} from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, it } from 'vitest'
import { readJsonFile, writeJsonFile } from './jsonFile'

let folder = ''
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'json-file-'))
})
afterEach(() => rmSync(folder, { recursive: true, force: true }))

it('creates the directory, replaces the content and leaves it to this user only', () => {
  const path = join(folder, 'data', 'state.json')
  writeJsonFile(path, { width: 1 })
  writeJsonFile(path, { width: 2 }, { indented: true })
  expect(readFileSync(path, 'utf8')).toBe('{\n  "width": 2\n}')
  expect(statSync(path).mode & 0o777).toBe(0o600)
  expect(readdirSync(join(folder, 'data'))).toEqual(['state.json'])
})

it('keeps the old content and leaves nothing behind when the new one cannot be put in place', () => {
  const path = join(folder, 'state.json')
  mkdirSync(path)
  expect(() => writeJsonFile(path, { width: 1 })).toThrow()
  expect(readdirSync(folder)).toEqual(['state.json'])
  const circular: Record<string, unknown> = {}
  circular.self = circular
  const good = join(folder, 'good.json')
  writeJsonFile(good, { width: 1 })
  expect(() => writeJsonFile(good, circular)).toThrow()
  expect(readJsonFile(good)).toEqual({ width: 1 })
  expect(readdirSync(folder)).toEqual(['good.json', 'state.json'])
})

it('writes over a small file where the disk takes no other one beside it, and never over a larger one', () => {
  // No file system takes a longer name.
  const path = join(folder, 'a'.repeat(250) + '.json')
  writeFileSync(path, JSON.stringify({ token: 'a'.repeat(500) }))
  for (const value of [{ token: 'é'.repeat(900) }, {}]) {
    writeJsonFile(path, value)
    expect(readJsonFile(path)).toEqual(value)
  }
  expect(readFileSync(path, 'utf8')).not.toContain('é')

  const large = { words: 'a'.repeat(5000) }
  expect(() => writeJsonFile(path, large)).toThrow()
  expect(readJsonFile(path)).toEqual({})
  writeFileSync(path, JSON.stringify(large))
  expect(() => writeJsonFile(path, {})).toThrow()
  expect(readJsonFile(path)).toEqual(large)
})

it('reads nothing from a file that is missing or damaged', () => {
  const damaged = join(folder, 'damaged.json')
  writeFileSync(damaged, '{"width":')
  expect([join(folder, 'none.json'), damaged].map(readJsonFile)).toEqual([undefined, undefined])
})
