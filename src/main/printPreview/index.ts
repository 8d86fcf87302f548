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
import { requestOf, saveWithDialog } from '../saveFiles'
import { openLinksOutside } from '../windows/links'
import { createPreviewFolder, removePreviews } from './previewFolder'

const WINDOW_SIZE = { width: 920, height: 1000 }
/** A preview that was never shown is given up after this time. */
const SAFETY_LIMIT_MS = 600_000
/** A page that prints itself has this long to say that it is ready. */
const READY_LIMIT_MS = 15_000
/** Leaves room for the extension in the longest name that file systems take. They count its bytes. */
const MAX_NAME_BYTES = 200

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
  /** The title as a file name, without an extension. */
  safeTitle: string
  windowTitle: string
  /** The page says by its title that it is ready to be printed. */
  selfPrint: boolean
}

function parsePrintRequest(args: JsonRecord, platform: DesktopHost['platform']): PrintRequest {
  const { html, title, selfPrint } = requestOf(args)
  if (typeof html !== 'string' || !html) throw new Error('Print request must include HTML content.')
  const name = (textOf(title) ?? '').trim()
  const keys = platform === 'darwin' ? '⌘S' : 'Ctrl+S'
  return {
    html,
    safeTitle: fileNameOf(name) || 'document',
    windowTitle: `${name || 'Document'} — Preview (${keys} to export)`,
    selfPrint: selfPrint === true,
  }
}

/** Keeps the letters of every language. */
function fileNameOf(title: string): string {
  const name = title.replace(/[^\p{L}\p{M}\p{N}_-]/gu, (sign) => '_'.repeat(sign.length))
  return name.slice(0, new TextEncoder().encodeInto(name, new Uint8Array(MAX_NAME_BYTES)).read)
}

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
    const cancelSafetyTimer = clock.after(SAFETY_LIMIT_MS, () => window.close())
    const stopFollowing = untilSignOut(() => window.close())
    window.onClosed(() => {
      cancelSafetyTimer()
      stopFollowing()
      removePreviews(folder)
    })
    try {
      const pdf = await render(window, request, clock)
      if (!pdf || window.isDestroyed) return
      const name = `${request.safeTitle}.pdf`
      await writeFile(join(folder, name), pdf)
      window.onShortcut(['s', 'p'], createExport(dialogs, window, name, pdf))
      window.setTitle(request.windowTitle)
      if (!window.isDestroyed) window.showPdf(join(folder, name))
      cancelSafetyTimer()
    } catch (error) {
      console.error('[print] preview failed:', error)
      window.close()
      throw error instanceof Error ? error : new Error('Failed to generate print preview.')
    }
  }
}

/** Returns the PDF, or null when the window was closed meanwhile. */
async function render(
  window: HostWindow,
  { html, selfPrint }: PrintRequest,
  clock: Clock,
): Promise<Uint8Array | null> {
  const ready = selfPrint ? saysReady(window, clock) : null
  await window.loadDocument(html)
  await ready
  return window.isDestroyed ? null : window.printToPdf()
}

const saysReady = (window: HostWindow, clock: Clock) =>
  new Promise<void>((resolve) => {
    const cancel = clock.after(READY_LIMIT_MS, resolve)
    window.onTitleChanged((title) => {
      if (!title.trim()) return
      cancel()
      resolve()
    })
  })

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
