import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, statSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { createTestHost, type TestHost } from '@loomwell/desktop-host/testing'
import { createTestClock, type TestClock } from '@shared/testing/testClock'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { waitUntil } from '../testing/waitUntil'
import { createPrintPreview, type HandlePrintDocument } from './index'

const PDF = new TextEncoder().encode('%PDF-1.7')

let folder: string
let host: TestHost
let clock: TestClock
let print: HandlePrintDocument
let signOut: () => void
let pdf: Uint8Array | Error
/** Comes with the title of a page that lays itself out. */
let laidOut: Promise<string>
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'print-'))
  vi.spyOn(console, 'error').mockImplementation(() => undefined)
  host = createTestHost()
  clock = createTestClock()
  pdf = PDF
  const { platform, windows, dialogs, links } = host
  // Has to exist before createPrintPreview runs, which empties the directory at once. If it
  // survived, the tests that expect an empty folder would fail.
  mkdirSync(join(folder, 'left-by-a-killed-program'))
  print = createPrintPreview({
    directory: folder,
    platform,
    dialogs,
    links,
    clock,
    // Keeps the callback of the latest preview only.
    untilSignOut(end) {
      signOut = end
      return () => {}
    },
    windows: {
      ...windows,
      // laidOut is read when the page is asked for its title, so it matters only to prints with
      // selfPrint.
      create: (options) =>
        Object.assign(windows.create(options), { pdf, documentTitle: () => laidOut }),
    },
  })
})
afterEach(() => {
  vi.restoreAllMocks()
  rmSync(folder, { recursive: true, force: true })
})

const previews = () => host.windows.all()
const newest = () => waitUntil(() => previews().at(-1))

it('closes with the sign-in of its person, and leaves nothing', async () => {
  await print({ request: { html: '<h1>Q3</h1>' } })
  signOut()
  expect(previews()).toEqual([])
  // Can be checked right away, since closing the window removes its folder synchronously.
  expect(readdirSync(folder)).toEqual([])
})

it('shows the PDF of a page and keeps nothing of it once the window is closed', async () => {
  await print({ request: { html: '<h1>Q3</h1>', title: ' Q3 Report: draft ' } })
  await print({ request: { html: '<h1>Q4</h1>', title: '🙂' } })
  await print({ request: { html: '<h1>一</h1>', title: '第一季度 '.repeat(50) } })
  const [first, second, third] = previews()
  expect([first?.title, first?.isShown, first?.options.bridge]).toEqual([
    'Q3 Report: draft — Preview (Ctrl+S to export)',
    true,
    false,
  ])
  expect(first?.location).toMatch(/loomwell-preview-\d+\/Q3_Report__draft\.pdf$/)
  // The emoji is two UTF-16 units long, so it becomes two underscores.
  expect(second?.location).toMatch(/\/__\.pdf$/)
  // The name is cut by bytes, not letters: 15 groups of 13 bytes and one letter of 3 make 198, and
  // another letter would pass 200.
  expect(third?.location).toMatch(/\/(第一季度_){15}第\.pdf$/)
  third?.close()

  const folders = readdirSync(folder)
  // Nothing advances the clock between the prints, so each folder needs a name of its own; the
  // third went with its window.
  expect(folders).toHaveLength(2)
  for (const name of folders) expect(statSync(join(folder, name)).mode & 0o777).toBe(0o700)
  first?.close()
  expect(readFileSync(second?.location ?? '')).toEqual(Buffer.from(PDF))
  second?.close()
  expect(readdirSync(folder)).toEqual([])
  // Closing a window also cancels its time limit.
  expect(clock.pending()).toEqual([])
})

it('exports as often as the user likes, once at a time, and tells when it fails', async () => {
  await print({ html: 'x', title: 'a'.repeat(300) })
  const window = await newest()
  // The first path can be written; the second lies in a folder that does not exist, so that export
  // fails.
  host.answers.push(join(folder, 'report.pdf'), join(folder, 'missing/again.pdf'))
  window.press('s')
  // Comes while the first export is still running, and is ignored.
  window.press('p')
  expect(host.log.of('dialogs.saveFile')).toHaveLength(1)
  // When the first export ends can't be seen from here, so the key is pressed until a second
  // dialog opens.
  await waitUntil(() => {
    window.press('p')
    return host.log.of('dialogs.saveFile').length > 1
  })
  expect(readFileSync(join(folder, 'report.pdf'))).toEqual(Buffer.from(PDF))
  expect(await waitUntil(() => host.log.of('dialogs.showMessage').at(-1))).toMatchObject([
    { kind: 'error', message: "Couldn't save the PDF." },
    window,
  ])
  expect(host.log.of('dialogs.showMessage')).toHaveLength(1)
  expect(host.log.of('dialogs.saveFile')[0]).toEqual([
    {
      title: 'Export PDF',
      proposedName: `${'a'.repeat(200)}.pdf`,
      filters: [{ name: 'PDF', extensions: ['pdf'] }],
    },
    window,
  ])
})

it('prints a page that lays itself out when it has done so, or tells that it has not', async () => {
  let tellReady = (_title: string) => {}
  laidOut = new Promise((resolve) => (tellReady = resolve))
  const printed = print({ html: 'x', title: 'Deck', selfPrint: true })
  const window = await newest()
  // Past the 15_000 for the layout, which this window ignores, but short of the 600_000 for the
  // whole preview.
  await clock.advance(60_000)
  expect(window.isShown).toBe(false)
  tellReady('Ready')
  await printed
  expect(window.title).toBe('Deck — Preview (Ctrl+S to export)')
  window.close()

  laidOut = Promise.reject(new Error('The document has given itself no title.'))
  await expect(print({ html: 'x', title: '', selfPrint: true })).rejects.toThrow('no title')
  expect(previews()).toEqual([])
})

it('leaves no window and no folder behind when a page cannot be printed', async () => {
  // Refused before a folder or window is made.
  await expect(print({ request: { html: '' } })).rejects.toThrow(
    'Print request must include HTML content.',
  )
  pdf = new Error('The printer is on fire.')
  await expect(print({ html: 'x', title: 'a' })).rejects.toThrow('The printer is on fire.')

  laidOut = new Promise(() => undefined)
  // The expectation is attached before the clock moves, so the rejection finds a handler. Awaiting
  // it here would hang, as only the next line brings the limit.
  const endless = expect(print({ html: 'x', selfPrint: true })).rejects.toThrow('takes too long')
  await clock.advance(600_000)
  await endless
  expect(previews()).toEqual([])
  expect(readdirSync(folder)).toEqual([])
})
