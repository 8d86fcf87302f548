import { Printer } from 'lucide-react'
import { toast } from '@renderer/kit/toasts/toastStore'
import type { LoomwellTransport } from '@renderer/services/loomwell/transport'
import { inlineImages } from './inlineImages'
import { extractPrintableMarkup } from './printableMarkup'
import { buildPrintDocument, printableTitle } from './printPage'
import { printInFrame } from './printInFrame'

type PrintTransport = Pick<LoomwellTransport, 'runCommandOr'>

/** Prints the stored markup of an HTML document. */
export const printHtmlMarkup = (
  transport: PrintTransport,
  markup: string,
  title: string,
): Promise<void> =>
  printStandaloneDocument(transport, title, async () =>
    buildPrintDocument(extractPrintableMarkup(markup), title),
  )

/** Prints what is drawn on the screen. */
export const printRenderedElement = (
  transport: PrintTransport,
  element: Element,
  title: string,
): Promise<void> =>
  printStandaloneDocument(transport, title, async () =>
    buildPrintDocument((await inlineImages(element)).outerHTML, title),
  )

/** The program shows the page as a PDF, to be looked at and exported; a browser prints it at once. */
async function printStandaloneDocument(
  { runCommandOr }: PrintTransport,
  title: string,
  build: () => Promise<string>,
) {
  const waiting = toast.loading('Generating print preview…', { icon: <Printer /> })
  try {
    const html = await build()
    const request = { html, title: printableTitle(title) }
    await runCommandOr('loomwell_print_document', { request }, async () => printInFrame(html))
  } catch (failure) {
    console.error('[print] preview failed:', failure)
    toast.error("Couldn't generate the print preview.")
  } finally {
    toast.dismiss(waiting)
  }
}
