import { DOCUMENTS, LETTERS, PROGRAM_ORIGIN } from '@shared/framedPages'
import { systemClock } from '@shared/time/clock'
import { whenIdle } from '../lib/whenIdle'

declare global {
  /** What the frames of this page show, by its key. The main process reads it when a frame asks. */
  var framedPages: Map<string, string> | undefined
}

export interface FrameHost {
  address: string
  /** The text has loaded. */
  settle(): void
  /** The text is gone: nothing can load it anew. */
  close(): void
}

interface HostAhead {
  key: string
  frame: HTMLIFrameElement
  /** Until its empty page is there, the frame would load the text as well. */
  isReady: boolean
}

const ahead = new Map<string, HostAhead>()

/** A workspace that has just opened needs the machine for itself, and so does whoever begins to write there. */
const SETTLED_MS = 3_000

/**
 * A process takes longer to start than most texts to show. So for the next text of each kind one runs already, for an
 * empty page in a frame that nobody sees. Returns a function that cancels it.
 */
export function prepareFrameHosts(): () => void {
  return systemClock.after(SETTLED_MS, () => {
    prepare(DOCUMENTS)
    prepare(LETTERS)
  })
}

function prepare(site: string) {
  if (location.origin === PROGRAM_ORIGIN) whenIdle(() => ahead.has(site) || openAhead(site))
}

function openAhead(site: string) {
  const frame = document.createElement('iframe')
  const host = { key: crypto.randomUUID(), frame, isReady: false }
  ahead.set(site, host)
  frame.addEventListener('load', () => (host.isReady = true), { once: true })
  frame.hidden = true
  frame.sandbox.value = 'allow-scripts'
  frame.src = keep(site, host.key, '')
  document.body.append(frame)
}

function takeAhead(site: string): HostAhead | undefined {
  const host = ahead.get(site)
  if (!host?.isReady) return undefined
  ahead.delete(site)
  return host
}

export function openFrameHost(site: string, html: string): FrameHost {
  const { key, frame } = takeAhead(site) ?? { key: crypto.randomUUID() }
  return {
    address: keep(site, key, html),
    settle() {
      frame?.remove()
      prepare(site)
    },
    close() {
      frame?.remove()
      framedPages?.delete(key)
    },
  }
}

/** Returns the address at which a frame finds the text. */
function keep(site: string, key: string, html: string): string {
  globalThis.framedPages ??= new Map()
  globalThis.framedPages.set(key, html)
  return site.replace('*', key) + key
}
