import { PROGRAM_ORIGIN } from '@shared/framedPages'
import { watchFloods } from './watchFloods'

declare global {
  /** What the frames of this page show, by its key. The main process reads it when a frame asks. */
  var framedPages: Map<string, string> | undefined
}

const texts = new WeakMap<Element, string>()

/** What a frame was filled with, to be printed. */
export const textInFrame = (frame: Element): string => texts.get(frame) ?? ''

interface FrameEvents {
  /** All of it has loaded. */
  onShown(): void
  /** It says more than the window can hear. */
  onFlood(): void
}

/**
 * Shows in a frame what somebody else has written, with the rights that its sandbox names. Returns how to forget
 * the text, after which the frame cannot load it anew.
 */
export function fillFrame(
  frame: HTMLIFrameElement,
  site: string,
  html: string,
  { onShown, onFlood }: FrameEvents,
): () => void {
  texts.set(frame, html)
  frame.addEventListener('load', onShown)
  const stopWatching = watchFloods(frame, onFlood)
  const stop = () => {
    frame.removeEventListener('load', onShown)
    stopWatching()
  }
  if (location.origin !== PROGRAM_ORIGIN) {
    frame.srcdoc = html
    return stop
  }
  const key = crypto.randomUUID()
  const pages = (globalThis.framedPages ??= new Map())
  pages.set(key, html)
  // Unlike another `src`, this leaves no step behind that "Back" would take.
  frame.contentWindow?.location.replace(site.replace('*', key) + key)
  return () => {
    stop()
    pages.delete(key)
  }
}

/** Ends the page of a frame at once, by taking it out of the window: another address would wait until it has time. */
export function emptyFrame(frame: HTMLIFrameElement): void {
  const { parentNode, nextSibling } = frame
  frame.remove()
  frame.removeAttribute('srcdoc')
  parentNode?.insertBefore(frame, nextSibling)
}
