import { composerField } from '@renderer/features/chat'
import { recoverFocus } from '@renderer/kit/controls/recoverFocus'
import { painted } from '@renderer/kit/lib/nextFrame'

const MAX_TRIES = 30

/** Whoever opens a document from outside the page reads it next. */
export async function focusReader(): Promise<void> {
  const findPanel = () =>
    document.querySelector<HTMLElement>('.workspace:not([hidden]) > .side-panel')
  // Another page may have to make room for it first, and takes the focus itself.
  for (let tries = 0; tries < MAX_TRIES && !findPanel(); tries += 1) await painted()
  await painted()
  findPanel()?.focus()
}

/** Settings lie over the page that was there before. */
const PAGE = '.app-window > .workspace-panel, .workspace:not([hidden]) > section'
/** From there the arrow keys lead through all of the settings. */
const OPEN_SECTION = 'nav [role="tab"][aria-selected="true"]'
const CONTROL = 'a[href], button:not(:disabled), input:not(:disabled)'

function startOfPage(): HTMLElement | null {
  const page = document.querySelector(PAGE)
  if (page?.querySelector('.chat-page')) return composerField()
  const section = page?.querySelector<HTMLElement>(OPEN_SECTION)
  if (section) return section
  const heading = page?.querySelector<HTMLElement>('h1, h2')
  if (heading) heading.tabIndex = -1
  return heading ?? page?.querySelector<HTMLElement>(CONTROL) ?? null
}

/**
 * Has the keyboard go on in the page that is being opened, however long that loads, until its person presses
 * something. The control that opened it keeps the focus, unless it is gone or the focus is to be `taken`.
 */
export function focusPage(focus: 'taken' | 'kept'): void {
  const { activeElement, body } = document
  const left = focus === 'kept' || activeElement === body ? null : activeElement
  const stopped = new AbortController()
  const goOn = () => stopped.signal.aborted || recoverFocus(startOfPage(), left)
  const observer = new MutationObserver(goOn)
  observer.observe(body, { childList: true, subtree: true })
  // The page may be there already.
  void painted().then(goOn)

  function stop() {
    stopped.abort()
    observer.disconnect()
  }
  for (const press of ['keydown', 'pointerdown'])
    document.addEventListener(press, stop, { capture: true, signal: stopped.signal })
}
