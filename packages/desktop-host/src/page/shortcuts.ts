import { afterAllListeners } from './afterAll'
import { latinKey } from './latinKey'

const keys = (names: string) => new Set(names.split(' '))

/** Keys with Control (Command on a Mac) that make the browser do what a program's window must not. */
const WITH_CONTROL = keys(
  'd e f g h j k l n o p r s t u 0 1 2 3 4 5 6 7 8 9 + - = tab pageup pagedown f4 f5',
)
const WITH_CONTROL_AND_SHIFT = keys('a b d g m n o p q r s t delete tab + _ )')
const WITH_ALT = keys('arrowleft arrowright home d e f')
const ALONE = keys('f1 f3 f5 f6 f7 f10 browserback browserforward')
const DEVELOPER_TOOLS = keys('i j c')

const isMac = navigator.platform.startsWith('Mac')

function isBrowserShortcut(event: KeyboardEvent, developerTools: boolean): boolean {
  const key = latinKey(event)
  const control = isMac ? event.metaKey : event.ctrlKey
  const opensTools = key === 'f12' || (control && event.shiftKey && DEVELOPER_TOOLS.has(key))
  if (opensTools) return !developerTools
  if (control && !event.altKey) {
    return event.shiftKey ? WITH_CONTROL_AND_SHIFT.has(key) : WITH_CONTROL.has(key)
  }
  if (event.altKey && !control) return WITH_ALT.has(key)
  return !control && ALONE.has(key)
}

/** The browser's own shortcuts would open foreign windows, or lose what the page holds. */
export function swallowBrowserShortcuts(developerTools: boolean): void {
  afterAllListeners(
    'keydown',
    (event) => isBrowserShortcut(event, developerTools),
    (event) => event.preventDefault(),
  )
}

const isEditable = (target: EventTarget | undefined) =>
  target instanceof HTMLElement &&
  (target.isContentEditable || target.matches('input, textarea, [contenteditable]'))

/** Fields keep the browser's menu with its spelling suggestions; elsewhere it offers nothing of use. */
export function keepContextMenuToFields(): void {
  afterAllListeners(
    'contextmenu',
    (event) => !event.composedPath().some(isEditable),
    (event) => event.preventDefault(),
  )
}
