import { isRecord } from './json/records'

/** Tells how high a letter is, whenever a picture has come or its lines break differently, and which picture hasn't. */
const MEASURE = `{
  const page = document.documentElement
  let isLate = false
  const tell = () => {
    const height = page.scrollHeight
    const isWhole = isLate || document.readyState !== 'loading'
    parent.postMessage({ type: 'lw:height', height, isWhole }, '*')
  }
  // A style that the web is slow to send holds up the rest of the text, but nobody's window.
  setTimeout(() => {
    isLate = true
    tell()
  }, 2000)
  document.addEventListener('load', tell, true)
  const tellMissing = ({ target }) => {
    parent.postMessage({ type: 'lw:missing', url: target.currentSrc }, '*')
  }
  document.addEventListener('error', tellMissing, true)
  for (const type of ['DOMContentLoaded', 'load']) addEventListener(type, tell)
  let width = 0
  // It has no height before it is laid out for the first time.
  new ResizeObserver(() => {
    if (width !== page.clientWidth) tell()
    width = page.clientWidth
  }).observe(page)
}`

/**
 * What a letter may load and do. Its only script is the one above, known by its digest: after a change there, the
 * browser's console names the new one.
 */
export const LETTER_SOURCES =
  "default-src http: https: data: 'unsafe-inline'; frame-src 'none'; object-src 'none'; script-src 'sha256-BeZXQgMLs8bJgEbGVe2xr2PsACMWYutqfXQVdtL7ZeI='"

/**
 * A letter as a frame shows it. Without the style, its page would never be lower than the frame; a `meta` of its own
 * could lead a browser's frame to other pages, which may have scripts.
 */
export const letterPage = (html: string): string =>
  `<meta http-equiv="Content-Security-Policy" content="${LETTER_SOURCES}"><script>${MEASURE}</script>` +
  `<style>html,body{height:min-content!important}</style>${html.replace(/<meta\b/gi, '<link')}`

/** What that page says of its height; null for any other message. */
export const heightOf = (message: unknown): number | null =>
  isRecord(message) && message.type === 'lw:height' ? Number(message.height) : null

/** The address of a picture that the letter couldn't show; null for any other message. */
export const missingPicture = (message: unknown): string | null =>
  isRecord(message) && message.type === 'lw:missing' ? String(message.url) : null

/** Whether all of the letter has been laid out, but for its pictures. */
export const isLaidOut = (message: unknown): boolean =>
  isRecord(message) && message.type === 'lw:height' && message.isWhole === true
