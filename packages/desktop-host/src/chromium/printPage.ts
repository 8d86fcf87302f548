import { withPatience } from '../patience'
import type { Browser } from './browser'
import { TITLED, titleScript } from './printWindowScripts'
import type { ProtocolEvent, ProtocolSession } from './protocol'
import { serveStranger } from './strangers'
import { navigate } from './window'

/** A document that is laid out and printed where nobody sees it. */
export interface PrintPage {
  load(html: string): Promise<void>
  /** The first one that the document gives itself. */
  title(limitMs: number): Promise<string>
  print(): Promise<Uint8Array>
  close(): Promise<void>
}

/** Nothing else lives here, and no server answers for it. */
const ADDRESS = 'http://document.localhost/'

/** The document may draw itself, with scripts of its own and pictures from the web. */
const POLICY = [
  'sandbox allow-scripts',
  "default-src 'none'",
  "script-src 'unsafe-inline' 'unsafe-eval'",
  "style-src 'unsafe-inline'",
  'img-src http: https: data: blob:',
  'font-src data:',
].join('; ')

export async function openPrintPage(browser: Browser): Promise<PrintPage> {
  const { page, close } = await browser.startHeadless()
  let html = ''
  const title = new Promise<string>((resolve) => {
    page.on('Runtime.bindingCalled', ({ name, payload }) => {
      if (name === TITLED) resolve(payload)
    })
  })
  page.on('Fetch.requestPaused', (paused) => {
    decide(page, paused, html).catch(() => {
      // The page has closed.
    })
  })
  await Promise.all([
    page.send('Page.enable'),
    page.send('Runtime.enable'),
    // Of whatever else it asks for, the browser would tell every byte.
    page.send('Fetch.enable', { patterns: [{ urlPattern: '*', resourceType: 'Document' }] }),
    page.send('Page.setLifecycleEventsEnabled', { enabled: true }),
    page.send('Runtime.addBinding', { name: TITLED }),
    page.send('Page.addScriptToEvaluateOnNewDocument', { source: titleScript }),
  ])
  return {
    async load(document) {
      html = document
      await navigate(page, ADDRESS)
    },
    title: (limitMs) =>
      withPatience(
        title,
        limitMs,
        () => nextFrame(page),
        'The document has given itself no title.',
      ),
    print: () => printToPdf(page),
    close,
  }
}

async function decide(
  page: ProtocolSession,
  { requestId, request }: ProtocolEvent<'Fetch.requestPaused'>,
  html: string,
) {
  if (request.url === ADDRESS) {
    await serveStranger(page, requestId, POLICY, html)
  } else {
    await page.send('Fetch.failRequest', { requestId, errorReason: 'Aborted' })
  }
}

const nextFrame = (page: ProtocolSession) =>
  page.send('Runtime.evaluate', {
    expression: 'new Promise(requestAnimationFrame)',
    awaitPromise: true,
  })

/** With the document's own paper size, colours and pictures. */
async function printToPdf(page: ProtocolSession): Promise<Uint8Array> {
  const { data } = await page.send('Page.printToPDF', {
    printBackground: true,
    preferCSSPageSize: true,
  })
  return new Uint8Array(Buffer.from(data, 'base64'))
}
