/*
 * Checks how files reach the disk, on a web page and inside the program. The `onPage` transport
 * skips every command and runs its web fallback, so saving ends in a click on a link, which a spy
 * records instead of letting it act. `asked` collects the addresses fetched and `saved` the name
 * and address of each clicked link; both are emptied before each test.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import type { LoomwellTransport } from '../transport'
import { createAssetClient } from './assetClient'

const API_BASE = 'https://docs.example/v1'
let asked: string[]
let saved: { name: string; url: string }[]

const onPage: LoomwellTransport = {
  apiBase: API_BASE,
  runCommand: () => Promise.reject(new Error('No command is expected.')),
  runCommandOr: (_command, _args, webInvoke) => webInvoke(),
  fetchLoomwellJson: () => Promise.reject(new Error('No request is expected.')),
  fetchLoomwellForm: () => Promise.reject(new Error('No form is expected.')),
  async fetchLoomwellFile(url) {
    asked.push(url)
    return { bytes: new Uint8Array(3), contentType: 'application/pdf' }
  },
}

beforeEach(() => {
  asked = []
  saved = []
  vi.spyOn(HTMLAnchorElement.prototype, 'click').mockImplementation(function (
    this: HTMLAnchorElement,
  ) {
    saved.push({ name: this.download, url: this.href })
  })
})

it('has the browser save a file, and lets go of it', async () => {
  const release = vi.spyOn(URL, 'revokeObjectURL')
  await createAssetClient(onPage).saveBlobToDisk(new Blob(['text']), 'notes.md')
  expect(saved).toEqual([{ name: 'notes.md', url: expect.stringMatching(/^blob:/) }])
  expect(release).toHaveBeenCalledWith(saved[0]?.url)
  expect(document.querySelector('a')).toBeNull()
})

// The first row is a bare path: it joins the origin of API_BASE, so `/v1` drops out. The second is
// whole already, and its capitals neither hide the scheme nor get rewritten.
it.each([
  ['/files/draft.pdf', 'https://docs.example/files/draft.pdf'],
  ['HTTPS://Storage.example/draft.pdf', 'HTTPS://Storage.example/draft.pdf'],
])('finds the file at %s', async (address, url) => {
  await createAssetClient(onPage).downloadAuthenticatedFile(address, 'draft.pdf')
  expect(asked).toEqual([url])
  expect(saved).toMatchObject([{ name: 'draft.pdf' }])
})

// The mock leaves the fallback uncalled, so the false comes from the command itself and no link is
// clicked.
it('has the main process save a file in the program, whatever the person answers it', async () => {
  const runCommandOr = vi.fn(() => Promise.resolve(false))
  const inProgram = { ...onPage, runCommandOr }
  const blob = new Blob([Uint8Array.of(7, 8)])
  expect(await createAssetClient(inProgram).saveBlobToDisk(blob, 'a.bin')).toBe(false)
  expect(runCommandOr).toHaveBeenCalledWith(
    'loomwell_save_binary_file',
    { request: { bytes: Uint8Array.of(7, 8), filename: 'a.bin' } },
    expect.any(Function),
  )
  expect(saved).toEqual([])
})
