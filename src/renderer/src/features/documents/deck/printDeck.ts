/*
 * Prints a deck by building one page that carries its images as data URLs, then handing it to
 * whichever side can print. On the desktop the finished HTML goes to a command; in a browser it
 * goes into a sandboxed frame of a new window and prints itself. There the page reports a layout
 * that never finished by a message, which closes the window and tells the failure.
 */
import { isDesktopRuntime } from '@renderer/services/loomwell/transport'
import type { Connection } from '@renderer/services/session/connection'
import { blobToDataUrl } from '../images/blobToDataUrl'
import { imageInDeck, type ImagePlace, readImagesForPaper } from '../images/documentImages'
import { PRINT_SANDBOX, tellPrintFailure, whilePreparing } from '../printing/printDocument'
import { imageSourcesIn, replaceImages } from './deckImages'
import { buildDeckPaper } from './deckPage'

/** A slide with the edge that the framework leaves around it. */
const PAPER = { paperWidthPx: 998, paperHeightPx: 728 }

/** Prints a deck, one slide a page: the program shows it first, a browser opens a window for it. */
export async function printDeck(
  connection: Connection,
  content: string,
  title: string,
  place: ImagePlace,
): Promise<void> {
  const build = async (printsItself: boolean) =>
    buildDeckPaper(await fillImages(connection, content, place), title, { printsItself })
  // `build` is passed on uncalled, so that the window opens before the first wait for an image.
  if (!isDesktopRuntime()) return printInWindow(() => build(true))
  await whilePreparing(async () => {
    const request = { html: await build(false), title, selfPrint: true, ...PAPER }
    await connection.transport.runCommand('loomwell_print_document', { request })
  })
}

async function fillImages(connection: Connection, content: string, place: ImagePlace) {
  const readImage = readImagesForPaper(connection, place, imageInDeck)
  const addresses = new Map<string, string>()
  // The replacing below is synchronous, so every address must be known by then. A source without a
  // file gets no entry and stays as written.
  await Promise.all(
    imageSourcesIn(content).map(async (source) => {
      const file = await readImage(source)
      if (file) addresses.set(source, await blobToDataUrl(file))
    }),
  )
  return replaceImages(content, (source) => addresses.get(source))
}

async function printInWindow(build: () => Promise<string>) {
  // Only what somebody has just clicked may open one.
  const paper = window.open('', '_blank', 'width=900,height=700')
  if (!paper) return window.print()
  try {
    const html = await build()
    // Reading the images takes time, in which somebody may have closed the window.
    if (paper.closed) return
    const frame = paper.document.createElement('iframe')
    frame.setAttribute('sandbox', PRINT_SANDBOX)
    frame.style.cssText = 'position:fixed;inset:0;width:100%;height:100%;border:0'
    frame.srcdoc = html
    paper.document.body.replaceChildren(frame)
    // The page posts to its parent, which is this new window. It gives up no sooner than 100 steps
    // of 100 ms after loading, so listening from here on misses nothing.
    paper.addEventListener('message', ({ source, data }) => {
      if (source !== frame.contentWindow || data?.type !== 'lw:print-failed') return
      giveUp(new Error('The slides could not be laid out.'))
    })
  } catch (failure) {
    giveUp(failure)
  }
  function giveUp(failure: unknown) {
    paper?.close()
    tellPrintFailure(failure)
  }
}
