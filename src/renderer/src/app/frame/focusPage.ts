import { composerField } from '@renderer/features/chat'
import { recoverFocus } from '@renderer/kit/controls/recoverFocus'
import { painted } from '@renderer/kit/lib/nextFrame'

/** Settings lie over the page that was there before. */
const PAGE = '.app-window > .workspace-panel, .workspace:not([hidden]) > section'
/** From there the arrow keys lead through all of the settings. */
const OPEN_SECTION = 'nav [role="tab"][aria-selected="true"]'
const CONTROL = 'a[href], :is(button, input):not(:disabled, [aria-disabled="true"])'

function startOf(page: Element | null): HTMLElement | null {
  if (page?.querySelector('.chat-page')) return composerField()
  const section = page?.querySelector<HTMLElement>(OPEN_SECTION)
  if (section) return section
  const heading = page?.querySelector<HTMLElement>('h1, h2')
  if (heading) heading.tabIndex = -1
  return heading ?? page?.querySelector<HTMLElement>(CONTROL) ?? null
}

const MAX_TRIES = 30

/** Whoever opens a document from outside the page reads it next. */
export async function focusReader(): Promise<void> {
  const findPanel = () =>
    document.querySelector<HTMLElement>('.workspace:not([hidden]) > .side-panel')
  // Another page may have to make room for it first, and takes the focus itself.
  const isThere = () => findPanel() && startOf(document.querySelector(PAGE))
  for (let tries = 0; tries < MAX_TRIES && !isThere(); tries += 1) await painted()
  await painted()
  findPanel()?.focus()
}

/** Only the page that was opened last may take the focus, and those before it can be forgotten. */
let stopLast: (() => void) | null = null

/**
 * Has the keyboard go on in the page that is being opened, however long that loads, until its person presses
 * something. The control that opened it keeps the focus, unless it is gone or the focus is to be `taken`.
 */
export function focusPage(focus: 'taken' | 'kept'): void {
  // The frame, which sees the new address a little later, follows whatever has taken the focus there.
  if (focus === 'kept' && stopLast) return
  stopLast?.()
  const findPage = () => document.querySelector(PAGE)
  const startBefore = startOf(findPage())
  let isTaken = focus === 'kept'
  const stopped = new AbortController()

  function goOn() {
    if (stopped.signal.aborted) return
    const page = findPage()
    const start = startOf(page)
    // Pages may choose what has the focus first; a panel that has closed gives it to somewhere else.
    const isElsewhere = !isTaken && start !== null && start !== startBefore
    if (isElsewhere) isTaken = true
    recoverFocus(
      start,
      isElsewhere && !page?.contains(document.activeElement) ? document.body : null,
    )
  }
  const observer = new MutationObserver(goOn)
  observer.observe(document.body, { childList: true, subtree: true })
  // The page may be there already.
  void painted().then(goOn)

  function stop() {
    stopped.abort()
    observer.disconnect()
    stopLast = null
  }
  stopLast = stop
  for (const press of ['keydown', 'pointerdown'])
    document.addEventListener(press, stop, { capture: true, signal: stopped.signal })
}
