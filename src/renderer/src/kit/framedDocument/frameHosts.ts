import { DOCUMENTS, LETTERS, PROGRAM_ORIGIN } from '@shared/framedPages'
import { whenIdle } from '../lib/whenIdle'

declare global {
  /** What the frames of this page show, by its key. The main process reads it when a frame asks. */
  var framedPages: Map<string, string> | undefined
}

/** In the program, each text has a host to itself, and with it a process. */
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
}

const ahead = new Map<string, HostAhead>()

/**
 * A process takes longer to start than most texts to show. So for the next text of each kind one runs already, for an
 * empty page in a frame that nobody sees.
 */
export function prepareFrameHosts(): void {
  if (location.origin === PROGRAM_ORIGIN) whenIdle(() => [DOCUMENTS, LETTERS].forEach(prepare))
}

function prepare(site: string) {
  if (ahead.has(site)) return
  const key = crypto.randomUUID()
  const frame = document.createElement('iframe')
  frame.hidden = true
  frame.sandbox.value = 'allow-scripts'
  frame.src = keep(site, key, '')
  document.body.append(frame)
  ahead.set(site, { key, frame })
}

export function openFrameHost(site: string, html: string): FrameHost {
  const { key, frame } = ahead.get(site) ?? { key: crypto.randomUUID() }
  ahead.delete(site)
  return {
    address: keep(site, key, html),
    settle() {
      frame?.remove()
      prepareFrameHosts()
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
