import { whenIdle } from '../lib/whenIdle'

/** Without a pause, only a page that means harm, or has gone wrong, says so much. */
const MAX_MESSAGES_AT_ONCE = 2000
/** The largest image that somebody may paste takes half of it. */
const MAX_READING_MS = 1000

/**
 * Tells of a page in a frame that says more than the window can hear: nobody could leave it any more. Returns how to
 * stop watching it.
 */
export function watchFloods(frame: HTMLIFrameElement, onFlood: () => void): () => void {
  let count = 0
  let readingMs = 0
  let cancelRest = () => {}

  function receive(event: MessageEvent) {
    const { source } = event
    if (!source || !('parent' in source) || !isWithin(frame, source)) return
    if (count === 0) {
      cancelRest = whenIdle(() => {
        count = 0
        readingMs = 0
      })
    }
    count += 1
    const start = performance.now()
    // The browser only now makes a value of what was sent.
    void event.data
    readingMs += performance.now() - start
    if (count > MAX_MESSAGES_AT_ONCE || readingMs > MAX_READING_MS) onFlood()
  }

  window.addEventListener('message', receive)
  return () => {
    cancelRest()
    window.removeEventListener('message', receive)
  }
}

/** A page may have frames of its own. */
function isWithin(frame: HTMLIFrameElement, source: Window): boolean {
  if (source === frame.contentWindow) return true
  return source.parent !== source && isWithin(frame, source.parent)
}
