import { PROGRAM_ORIGIN } from '@shared/framedPages'
import { openFrameHost } from './frameHosts'
import { watchFloods } from './watchFloods'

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
  const host = openFrameHost(site, html)
  frame.addEventListener('load', host.settle, { once: true })
  // Unlike another `src`, this leaves no step behind that "Back" would take.
  frame.contentWindow?.location.replace(host.address)
  return () => {
    stop()
    host.close()
  }
}

/** Ends the page of a frame at once, by taking it out of the window: another address would wait until it has time. */
export function emptyFrame(frame: HTMLIFrameElement): void {
  const { parentNode, nextSibling } = frame
  frame.remove()
  frame.removeAttribute('srcdoc')
  parentNode?.insertBefore(frame, nextSibling)
}
