import type { HostDialogs, HostWindows } from '@loomwell/desktop-host'
import type { JsonRecord } from '@shared/json/records'
import type { Clock } from '@shared/time/clock'

export interface PrintPreviewDeps {
  windows: HostWindows
  dialogs: HostDialogs
  clock: Clock
}

/** Shows a rendered page as a PDF that can be exported; resolves once it is on screen. */
export type HandlePrintDocument = (args: JsonRecord) => Promise<void>

export const createPrintPreview =
  (_deps: PrintPreviewDeps): HandlePrintDocument =>
  async () => {
    throw new Error('Printing is not available in this build.')
  }
