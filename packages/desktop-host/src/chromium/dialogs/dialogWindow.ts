import { readFile } from 'node:fs/promises'
import { setTimeout as sleep } from 'node:timers/promises'
import type { WindowSize } from '../../host'
import type { Browser, OpenedWindow } from '../browser'
import { centre } from '../placement'
import type { ProtocolSession } from '../protocol'
import { navigate, workAreaAround, type ChromiumWindow } from '../window'
import style from './style.html?raw'

const FIT_AGAIN_MS = [200, 800]
/**
 * The page of a dialog stands on the host where its window has waited, which saves a process. The browser itself connects
 * to nobody at this port.
 */
const ADDRESS = 'http://localhost:1/'

export interface DialogPage {
  kind: string
  html: string
  /** What the page finds as `dialog`. */
  content: object
  size: WindowSize
  /** The window that the dialog belongs to. */
  parent: ChromiumWindow | null
  /** Answers what the page asks with `ask(question)`. */
  onAsk?(question: unknown): Promise<unknown>
}

/** Opens a small window of the program's own. Returns what its page says, or null when it is closed. */
export async function showDialogWindow(browser: Browser, dialog: DialogPage): Promise<unknown> {
  const window = await browser.openWindow(dialog.kind, dialog.size)
  const { page } = window
  const answered = new Promise<unknown>((resolve) => {
    page.onEnded(() => resolve(null))
    page.on('Runtime.bindingCalled', ({ name, payload }) => {
      const message: unknown = JSON.parse(payload)
      if (name === 'answered') resolve(message)
      else void reply(window, dialog, message as Question)
    })
  })
  const stopFollowing = dialog.parent?.onClosed(() => close(window))
  // Behind its parent nobody would find it.
  const stopRaising = dialog.parent?.onFocused(() => raise(window))
  if (dialog.parent?.isDestroyed) close(window)
  try {
    // What cannot be shown cannot be answered; the person may also close it before it is complete.
    present(window, dialog, browser).catch(() => close(window))
    return await answered
  } finally {
    stopFollowing?.()
    stopRaising?.()
    close(window)
  }
}

async function present(
  window: OpenedWindow,
  dialog: DialogPage,
  { pageTheme, dialogIcon }: Browser,
) {
  const { page, targetId } = window
  const look = style.replace('light dark', pageTheme.current())
  await Promise.all([
    // Until its page comes, the window would show the theme that the browser was started with.
    page.send('Page.setDocumentContent', { frameId: targetId, html: look }),
    page.send('Page.enable'),
    page.send('Page.setLifecycleEventsEnabled', { enabled: true }),
    page.send('Runtime.enable'),
    page.send('Runtime.addBinding', { name: 'answered' }),
    page.send('Runtime.addBinding', { name: 'asked' }),
    page.send('Page.addScriptToEvaluateOnNewDocument', { source: pageScript(dialog.content) }),
    // The window's first address never gets an answer, and needs none: its page brings everything along.
    page.send('Fetch.enable'),
    place(window, dialog),
  ])
  await page.send('Runtime.runIfWaitingForDebugger')
  const icon = dialogIcon ? await readFile(dialogIcon, 'base64').catch(() => '') : ''
  const head = `<link rel="icon" href="data:image/png;base64,${icon}" />${look}`
  const html = dialog.html.replace('<!-- style.html -->', head)
  page.on('Fetch.requestPaused', ({ requestId, request }) => {
    if (request.url === ADDRESS) answerWith(page, requestId, html)
  })
  await navigate(page, ADDRESS)
  await fit(window)
  await page.send('Page.bringToFront')
  // GNOME forgets a size that it hears while it still makes the window's frame.
  for (const pause of FIT_AGAIN_MS) {
    await sleep(pause)
    await fit(window)
  }
}

const answerWith = (page: ProtocolSession, requestId: string, html: string) =>
  void page
    .send('Fetch.fulfillRequest', {
      requestId,
      responseCode: 200,
      responseHeaders: [{ name: 'Content-Type', value: 'text/html;charset=utf-8' }],
      body: Buffer.from(html).toString('base64'),
    })
    .catch(() => {
      // The person closed the dialog before it was there.
    })

const close = ({ page }: OpenedWindow) =>
  void page.send('Page.close').catch(() => {
    // The person closed it.
  })

const raise = ({ page }: OpenedWindow) =>
  void page.send('Page.bringToFront').catch(() => {
    // It is closing.
  })

/** Questions and their answers find each other by number. */
const pageScript = (content: object) => `
globalThis.dialog = ${JSON.stringify(content)}
globalThis.answer = (value) => answered(JSON.stringify(value))
globalThis.replies = []
globalThis.ask = (question) => new Promise((resolve) => {
  asked(JSON.stringify([replies.push(resolve) - 1, question]))
})`

type Question = [id: number, question: unknown]

async function reply({ page }: OpenedWindow, dialog: DialogPage, [id, question]: Question) {
  const value = JSON.stringify(await dialog.onAsk?.(question))
  await page.send('Runtime.evaluate', { expression: `replies[${id}](${value})` }).catch(() => {
    // The dialog closed before its answer came.
  })
}

/** Over the middle of its parent, else of the screen. */
async function place(window: OpenedWindow, { size, parent }: DialogPage) {
  const around = parent?.position
    ? { ...parent.position, ...parent.size() }
    : await workAreaAround(window)
  const { x, y } = centre(size, around)
  await window.frame.setBounds({ left: x, top: y, ...size })
}

/** Longer texts need more room than the proposed size. */
async function fit({ page, frame }: OpenedWindow) {
  const { result } = await page.send('Runtime.evaluate', {
    expression: '[document.body.scrollHeight - innerHeight, outerHeight]',
    returnByValue: true,
  })
  const [missing, height] = result.value as [number, number]
  if (missing !== 0) await frame.setBounds({ height: height + missing })
}
