import {
  closeSync,
  mkdirSync,
  mkdtempSync,
  openSync,
  readdirSync,
  readFileSync,
  rmSync,
  writeFileSync,
} from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { createTestHost } from '@loomwell/desktop-host/testing'
import { afterEach, beforeEach, expect, it } from 'vitest'
import { createFileSaver } from './index'

let folder: string
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'save-'))
})
afterEach(() => rmSync(folder, { recursive: true, force: true }))

const host = createTestHost()
const window = host.windows.create({ width: 800, height: 600 })
const saver = createFileSaver(host)
const html = { name: 'HTML', extensions: ['html', 'htm'] }
const markdown = { name: 'Markdown', extensions: ['md', 'markdown'] }
const any = { name: 'All Files', extensions: ['*'] }

it.each([
  ['handleSaveTextFile', { extension: '.MD ', filename: ' Notes ' }, 'Notes', [markdown]],
  ['handleSaveTextFile', { extension: 'htm', filename: 'a.html' }, 'a.html', [html]],
  ['handleSaveTextFile', { extension: 'yaml', filename: ' ' }, 'document', []],
  ['handleSaveTextFile', { filename: `${'第'.repeat(120)}.md` }, `${'第'.repeat(66)}.md`, []],
  [
    'handleSaveBinaryFile',
    { filename: 'archive.tar.GZ' },
    'archive.tar.GZ',
    [{ name: 'GZ', extensions: ['gz'] }, any],
  ],
  ['handleSaveBinaryFile', { filename: 'README' }, 'README', [any]],
  ['handleSaveBinaryFile', {}, 'download', [any]],
  [
    'handleSaveTextFile',
    { filename: '../../.config/autostart/a' },
    '..-..-.config-autostart-a',
    [],
  ],
  [
    'handleSaveBinaryFile',
    { filename: 'offer\u202efdp.exe\n' },
    'offerfdp.exe',
    [{ name: 'EXE', extensions: ['exe'] }, any],
  ],
] as const)('%s of %j proposes %s', async (operation, request, proposedName, filters) => {
  expect(await saver[operation]({ request }, window)).toBe(false)
  expect(host.log.of('dialogs.saveFile').at(-1)).toEqual([
    { title: 'Save file', proposedName, filters },
    window,
  ])
})

it('writes what it was given where the user chose', async () => {
  const text = join(folder, 'über.md')
  const image = join(folder, 'lamp.png')
  const missing = join(folder, 'missing/lamp.png')
  host.answers.push(text, image, missing)
  expect(await saver.handleSaveTextFile({ contents: 'Grüße' }, window)).toBe(true)
  expect(readFileSync(text, 'utf8')).toBe('Grüße')
  const request = { bytes: Uint8Array.of(0, 255, 13, 10) }
  expect(await saver.handleSaveBinaryFile({ request }, window)).toBe(true)
  expect([...readFileSync(image)]).toEqual([0, 255, 13, 10])
  await expect(saver.handleSaveBinaryFile({ request }, window)).rejects.toThrow('ENOENT')
})

it('leaves the file that it replaces whole until the new one is', async () => {
  const path = join(folder, 'notes.md')
  writeFileSync(path, 'Before')
  const former = openSync(path, 'r')
  host.answers.push(path)
  await saver.handleSaveTextFile({ contents: 'After' }, window)
  expect([readFileSync(former, 'utf8'), readFileSync(path, 'utf8')]).toEqual(['Before', 'After'])
  closeSync(former)

  const taken = join(folder, 'taken')
  mkdirSync(taken)
  host.answers.push(taken)
  await expect(saver.handleSaveTextFile({ contents: 'After' }, window)).rejects.toThrow()
  expect(readdirSync(folder)).toEqual(['notes.md', 'taken'])
})
