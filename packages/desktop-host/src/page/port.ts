import { createListeners, type Listeners } from '../listeners'
import {
  isLong,
  lengthOf,
  read,
  RELAY,
  write,
  type PageMessage,
  type ProgramMessage,
} from '../wire'

export interface PagePort {
  /** Returns what the program's handler returns; fails with an error that has the handler's message. */
  request(channel: string, ...args: unknown[]): Promise<unknown>
  /** Tells the program something without waiting for an answer. */
  note(channel: string, ...args: unknown[]): void
  /** Listens to what the program pushes on a channel. */
  on(channel: string, listener: (...payload: unknown[]) => void): () => void
  /** Lets the program look at a file; returns the number under which it finds the file. */
  holdFile(file: File): number
}

interface Waiting {
  resolve(value: unknown): void
  reject(error: Error): void
}

/** Takes the way to the program. It is there once, for the first script of the program's own page. */
export function connectPort(): PagePort | null {
  let port: EventTarget | null = null
  const take = (event: Event) => {
    event.stopImmediatePropagation()
    if (event instanceof FocusEvent) port = event.relatedTarget
  }
  addEventListener(RELAY.port, take, { capture: true })
  dispatchEvent(new Event(RELAY.connect))
  removeEventListener(RELAY.port, take, { capture: true })
  return port && speakOver(port)
}

function speakOver(port: EventTarget): PagePort {
  const channels = new Map<string, Listeners<unknown[]>>()
  const waiting = new Map<number, Waiting>()
  let lastRequest = 0
  let lastHeldFile = 0

  const say = (detail: string | Blob) => port.dispatchEvent(new CustomEvent('said', { detail }))

  function send(message: PageMessage) {
    const pieces = write(message)
    say(isLong(pieces) ? new Blob(pieces) : textOf(join(pieces)))
  }

  port.addEventListener('held', (event) => {
    lastHeldFile = (event as CustomEvent<number>).detail
  })
  port.addEventListener('heard', (event) => {
    const { detail } = event as CustomEvent<string | File>
    if (typeof detail === 'string') receive(bytesOf(detail))
    else void readLongMessage(detail)
  })

  /** The program sends nothing more until this is read. */
  async function readLongMessage(file: File) {
    try {
      receive(new Uint8Array(await file.arrayBuffer()))
    } finally {
      port.dispatchEvent(new Event('read'))
    }
  }

  function receive(bytes: Uint8Array) {
    const message = read(bytes) as ProgramMessage
    if (message[0] === 'event') {
      const [, channel, ...payload] = message
      channels.get(channel)?.emit(...payload)
      return
    }
    const [kind, id, value] = message
    const request = waiting.get(id)
    waiting.delete(id)
    if (kind === 'answer') request?.resolve(value)
    else request?.reject(new Error(value))
  }

  return {
    request: (channel, ...args) =>
      new Promise((resolve, reject) => {
        const id = ++lastRequest
        waiting.set(id, { resolve, reject })
        try {
          send(['request', id, channel, ...args])
        } catch (error) {
          waiting.delete(id)
          reject(error)
        }
      }),
    note: (channel, ...args) => send(['note', channel, ...args]),
    on(channel, listener) {
      const listeners = channels.get(channel) ?? createListeners()
      channels.set(channel, listeners)
      return listeners.add(listener)
    },
    holdFile(file) {
      say(file)
      return lastHeldFile
    },
  }
}

const textOf = (bytes: Uint8Array) => btoa(String.fromCharCode(...bytes))
const bytesOf = (text: string) => Uint8Array.from(atob(text), (sign) => sign.charCodeAt(0))

/** Short messages only: longer ones are never copied into one piece. */
function join(pieces: readonly Uint8Array[]): Uint8Array {
  const whole = new Uint8Array(lengthOf(pieces))
  let end = 0
  for (const piece of pieces) {
    whole.set(piece, end)
    end += piece.length
  }
  return whole
}
