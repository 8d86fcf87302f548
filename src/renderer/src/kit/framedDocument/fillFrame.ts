import { PROGRAM_ORIGIN } from '@shared/framedPages'
import { stopFloods } from './stopFloods'

declare global {
  /** What the frames of this page show, by its key. The main process reads it when a frame asks. */
  var framedPages: Map<string, string> | undefined
}

const texts = new WeakMap<Element, string>()

/** What a frame was filled with, to be printed. */
export const textInFrame = (frame: Element): string => texts.get(frame) ?? ''

/**
 * Shows in a frame what somebody else has written, with the rights that its sandbox names. `onShown` runs
 * whenever all of it has loaded. Returns how to forget the text, after which the frame cannot load it anew.
 */
export function fillFrame(
  frame: HTMLIFrameElement,
  site: string,
  html: string,
  onShown: () => void,
): () => void {
  texts.set(frame, html)
  frame.addEventListener('load', onShown)
  const stopWatching = stopFloods(frame)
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
  frame.contentWindow?.location.replace(site + key)
  return () => {
    stop()
    pages.delete(key)
  }
}
