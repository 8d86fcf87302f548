import { createListeners, type Listeners } from '../listeners'
import { createFrameReader, writeFrames, type PageMessage, type ProgramMessage } from '../wire'

export interface PageSocket {
  /** Answers what the program's handler answers; fails with an error that has the handler's message. */
  request(channel: string, ...args: unknown[]): Promise<unknown>
  /** Tells the program something and awaits nothing. */
  note(channel: string, ...args: unknown[]): void
  /** Hears what the program pushes on a channel. */
  on(channel: string, listener: (...payload: unknown[]) => void): () => void
}

interface Waiting {
  resolve(value: unknown): void
  reject(error: Error): void
}

const RETRY_MS = 100

/** Messages wait for the connection. A connection that breaks is made again; what was asked over it fails. */
export function connectSocket(address: string): PageSocket {
  const channels = new Map<string, Listeners<unknown[]>>()
  const waiting = new Map<number, Waiting>()
  let held: PageMessage[] = []
  let lastId = 0
  let socket = open()

  function open(): WebSocket {
    const opened = new WebSocket(address)
    const read = createFrameReader()
    opened.binaryType = 'arraybuffer'
    opened.onopen = () => {
      const messages = held
      held = []
      messages.forEach(send)
    }
    opened.onmessage = ({ data }: MessageEvent<string | ArrayBuffer>) => {
      const message = read(typeof data === 'string' ? data : new Uint8Array(data))
      if (message) receive(message as ProgramMessage)
    }
    opened.onclose = () => {
      failUnanswered()
      setTimeout(() => {
        socket = open()
      }, RETRY_MS)
    }
    return opened
  }

  function failUnanswered() {
    const unsent = new Set(held.map((message) => message[1]))
    for (const [id, { reject }] of waiting) {
      if (unsent.has(id)) continue
      waiting.delete(id)
      reject(new Error('The program did not answer.'))
    }
  }

  function send(message: PageMessage) {
    if (socket.readyState === WebSocket.OPEN) {
      writeFrames(message, (frame) => socket.send(frame as string | Uint8Array<ArrayBuffer>))
    } else {
      held.push(message)
    }
  }

  function receive(message: ProgramMessage) {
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
        const id = ++lastId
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
  }
}
