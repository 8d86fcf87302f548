import { Printer } from 'lucide-react'
import { type Clock, systemClock } from '@shared/time/clock'
import { toast } from '@renderer/kit/toasts/toastStore'
import type { LoomwellTransport } from '@renderer/services/loomwell/transport'
import { blobToDataUrl } from '../images/blobToDataUrl'
import { extractPrintableMarkup } from './printableMarkup'
import { buildPrintDocument, printableTitle } from './printPage'

type PrintTransport = Pick<LoomwellTransport, 'runCommandOr'>

/** Finds the file of an image by its source; null when the source is no image of the workspace. */
export type ReadImage = (source: string) => Promise<Blob | null>

/** Prints the markup of an HTML document. */
export const printHtmlMarkup = (
  transport: PrintTransport,
  markup: string,
  title: string,
  readImage: ReadImage,
): Promise<void> =>
  printStandaloneDocument(transport, title, async () =>
    buildPrintDocument(await fillImages(extractPrintableMarkup(markup), readImage), title),
  )

async function fillImages(markup: string, readImage: ReadImage): Promise<string> {
  const template = document.createElement('template')
  template.innerHTML = markup
  await inlineImages(template.content, readImage)
  return template.innerHTML
}

/** Prints what is drawn on the screen. */
export const printRenderedElement = (
  transport: PrintTransport,
  element: Element,
  title: string,
): Promise<void> =>
  printStandaloneDocument(transport, title, async () => {
    const copy = document.importNode(element, true)
    await inlineImages(copy, readHeldImage)
    return buildPrintDocument(copy.outerHTML, title)
  })

/** The program shows the page as a PDF, to be looked at and exported; a browser prints it at once. */
const printStandaloneDocument = (
  { runCommandOr }: PrintTransport,
  title: string,
  build: () => Promise<string>,
) =>
  whilePreparing(async () => {
    const html = await build()
    const request = { html, title: printableTitle(title) }
    await runCommandOr('loomwell_print_document', { request }, async () => printInFrame(html))
  })

/** Says that a preview is on its way, or that there will be none. */
export async function whilePreparing(prepare: () => Promise<void>): Promise<void> {
  const waiting = toast.loading('Generating print preview…', { icon: <Printer /> })
  await prepare().catch(tellPrintFailure)
  toast.dismiss(waiting)
}

export function tellPrintFailure(failure: unknown) {
  console.error('[print] preview failed:', failure)
  toast.error("Couldn't generate the print preview.")
}

/** What is missing is left out: the rest of the page can still be printed. */
async function inlineImages(page: Element | DocumentFragment, readImage: ReadImage) {
  await Promise.all(
    Array.from(page.querySelectorAll('img'), async (image) => {
      // Only what is in view would be loaded, and nobody scrolls on paper.
      image.removeAttribute('loading')
      const file = await readImage(image.getAttribute('src') ?? '')
      if (file) image.src = await blobToDataUrl(file)
    }),
  )
}

/** Another window has no access to what this one holds in memory. */
async function readHeldImage(source: string): Promise<Blob | null> {
  if (!source.startsWith('blob:')) return null
  try {
    return await (await fetch(source)).blob()
  } catch (failure) {
    console.error('[print] image left out:', failure)
    return null
  }
}

/** Without the right to the program's own origin, so that nothing in the frame reaches it. */
export const PRINT_SANDBOX =
  'allow-forms allow-modals allow-popups allow-popups-to-escape-sandbox allow-scripts'
const PRINT_TRIGGER = "<script>addEventListener('load', () => print())</script>"
const LIMIT_MS = 20_000

function buildSandboxedPrintFrame(html: string): HTMLIFrameElement {
  const frame = document.createElement('iframe')
  frame.setAttribute('sandbox', PRINT_SANDBOX)
  frame.setAttribute('aria-hidden', 'true')
  frame.title = 'Print preview'
  frame.style.cssText = 'position:fixed;top:-10000px;left:-10000px;width:0;height:0;border:0'
  // Behind the end of the page it still belongs to its body, and no text of the page can be taken for that end.
  frame.srcdoc = html + PRINT_TRIGGER
  return frame
}

/** Has the browser print a page; its frame goes once people are back in the window. */
function printInFrame(html: string, clock: Clock = systemClock) {
  const frame = buildSandboxedPrintFrame(html)
  // Nothing is printed before its images are there, or will never be.
  frame.addEventListener('load', () => {
    const cancel = clock.after(LIMIT_MS, remove)
    function remove() {
      cancel()
      window.removeEventListener('focus', remove)
      frame.remove()
    }
    window.addEventListener('focus', remove)
  })
  document.body.append(frame)
}
