import { writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import type {
  DesktopHost,
  HostDialogs,
  HostLinks,
  HostWindow,
  HostWindows,
} from '@loomwell/desktop-host'
import { textOf, type JsonRecord } from '@shared/json/records'
import type { Clock } from '@shared/time/clock'
import { fittingName, requestOf, saveWithDialog } from '../saveFiles'
import { openLinksOutside } from '../windows/links'
import { createPreviewFolder, removePreviews } from './previewFolder'

const WINDOW_SIZE = { width: 920, height: 1000 }
/** Whatever a page still waits for by then won't come. */
const LIMIT_MS = 600_000
/** A loaded page that lays itself out has this long to do so, by its own clock. */
const LAYOUT_LIMIT_MS = 15_000

export interface PrintPreviewDeps {
  /** Holds nothing but previews. */
  directory: string
  /** Decides which keys the window names. */
  platform: DesktopHost['platform']
  windows: HostWindows
  dialogs: HostDialogs
  links: HostLinks
  clock: Clock
  /** Runs `end` when the person at work signs out; returns what takes that back. */
  untilSignOut(end: () => void): () => void
}

/** Shows a rendered page as a PDF that can be exported; resolves once it is on screen. */
export type HandlePrintDocument = (args: JsonRecord) => Promise<void>

interface PrintRequest {
  html: string
  fileName: string
  windowTitle: string
  /** The page lays itself out, and says by its title that it can be printed. */
  selfPrint: boolean
}

function parsePrintRequest(args: JsonRecord, platform: DesktopHost['platform']): PrintRequest {
  const { html, title, selfPrint } = requestOf(args)
  if (typeof html !== 'string' || !html) throw new Error('Print request must include HTML content.')
  const name = (textOf(title) ?? '').trim()
  const keys = platform === 'darwin' ? '⌘S' : 'Ctrl+S'
  return {
    html,
    fileName: fittingName(`${safeTitleOf(name) || 'document'}.pdf`),
    windowTitle: `${name || 'Document'} — Preview (${keys} to export)`,
    selfPrint: selfPrint === true,
  }
}

/** Keeps the letters of every language. */
const safeTitleOf = (title: string) =>
  title.replace(/[^\p{L}\p{M}\p{N}_-]/gu, (sign) => '_'.repeat(sign.length))

export function createPrintPreview({
  directory,
  platform,
  windows,
  dialogs,
  links,
  clock,
  untilSignOut,
}: PrintPreviewDeps): HandlePrintDocument {
  // A program that was killed has left its own there.
  removePreviews(directory)
  return async (args) => {
    const request = parsePrintRequest(args, platform)
    const folder = createPreviewFolder(directory, clock.now())
    const window = windows.create({ ...WINDOW_SIZE, title: request.windowTitle, bridge: false })
    openLinksOutside(window, 'document', links)
    let cancelLimit = () => {}
    const tooLate = new Promise<never>((_resolve, reject) => {
      cancelLimit = clock.after(LIMIT_MS, () => reject(new Error('The page takes too long.')))
    })
    const stopFollowing = untilSignOut(() => window.close())
    window.onClosed(() => {
      cancelLimit()
      stopFollowing()
      removePreviews(folder)
    })
    try {
      const pdf = await Promise.race([render(window, request), tooLate])
      cancelLimit()
      if (window.isDestroyed) return
      const path = join(folder, request.fileName)
      await writeFile(path, pdf)
      window.onShortcut(['s', 'p'], createExport(dialogs, window, request.fileName, pdf))
      window.setTitle(request.windowTitle)
      if (!window.isDestroyed) window.showPdf(path)
    } catch (error) {
      // Its person has signed out, and waits for nothing.
      if (window.isDestroyed) return
      console.error('[print] preview failed:', error)
      window.close()
      throw error instanceof Error ? error : new Error('Failed to generate print preview.')
    }
  }
}

/** Prints a page whole, or fails. */
async function render(window: HostWindow, { html, selfPrint }: PrintRequest): Promise<Uint8Array> {
  await window.loadDocument(html)
  if (selfPrint) await window.documentTitle(LAYOUT_LIMIT_MS)
  return window.printToPdf()
}

function createExport(
  dialogs: HostDialogs,
  window: HostWindow,
  proposedName: string,
  pdf: Uint8Array,
) {
  const question = {
    title: 'Export PDF',
    proposedName,
    filters: [{ name: 'PDF', extensions: ['pdf'] }],
  }
  let isRunning = false

  return async () => {
    if (isRunning) return
    isRunning = true
    try {
      await saveWithDialog(dialogs, question, pdf, window)
    } catch (error) {
      console.error('[print] export PDF failed:', error)
      await tellFailure(dialogs, window).catch(() => {
        // The log has it.
      })
    } finally {
      isRunning = false
    }
  }
}

const tellFailure = (dialogs: HostDialogs, window: HostWindow) =>
  dialogs.showMessage(
    {
      kind: 'error',
      title: 'Export PDF',
      message: "Couldn't save the PDF.",
      detail:
        'Check that you may write to this folder and that there is space left, then try again.',
      buttons: ['OK'],
      defaultButton: 0,
      cancelButton: 0,
    },
    window,
  )
