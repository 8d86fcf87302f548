import { latinKey } from '../page/latinKey'

/** Functions of the host that these scripts call. */
export const PRESSED = 'pressedShortcut'
export const TITLED = 'changedTitle'

/** Copying, selecting, finding, zooming and closing stay with the viewer. */
const VIEWER_KEYS = ['a', 'c', 'f', 'g', 'w', '+', '-', '=', '0']

export const keyScript = (taken: readonly string[]) => `addEventListener('keydown', (event) => {
  const key = (${latinKey})(event)
  if (!event.ctrlKey && !event.metaKey) return
  if (${JSON.stringify(VIEWER_KEYS)}.includes(key)) return
  event.preventDefault()
  event.stopImmediatePropagation()
  if (${JSON.stringify(taken)}.includes(key)) ${PRESSED}(key)
}, true)`

/** The viewer would name the window after what the printed file says of itself. */
export const fixedTitleScript = (title: string) => `{
  const title = ${JSON.stringify(title)}
  const viewer = globalThis.chrome?.pdfViewerPrivate
  if (viewer) {
    const setTitle = viewer.setPdfDocumentTitle.bind(viewer)
    viewer.setPdfDocumentTitle = (_, ...rest) => setTitle(title, ...rest)
  }
  if (window === top) addEventListener('DOMContentLoaded', () => { document.title = title })
}`

/** The browser itself tells of new titles late or never. */
export const titleScript = `if (window === top) {
  new MutationObserver((_, observer) => {
    if (!document.title) return
    observer.disconnect()
    ${TITLED}(document.title)
  }).observe(document, { childList: true, subtree: true, characterData: true })
}`
