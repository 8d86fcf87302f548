/** What a page says to the program. */
export type PageMessage =
  | readonly [kind: 'request', id: number, channel: string, ...args: unknown[]]
  | readonly [kind: 'note', channel: string, ...args: unknown[]]

/** What the program says to a page. */
export type ProgramMessage =
  | readonly [kind: 'answer', id: number, value?: unknown]
  | readonly [kind: 'failure', id: number, message: string]
  | readonly [kind: 'event', channel: string, ...payload: unknown[]]

/** What the program, its page and the relay between them call the same. */
export const RELAY = {
  /** The world that the relay lives in. */
  world: 'desktop-host',
  /** Asks for the port, which comes with the second event. */
  connect: '#connect',
  port: '#port',
  /** The relay's first word. No message is empty. */
  hello: '',
  /** Stands before the number of a message that travels as a file; no base64 text begins so. */
  longMessage: '@',
} as const

const INLINE_BYTES = 48 * 1024

/** Channels between this package's two halves; the program's own never begin with "#". */
export const HOST_CHANNELS = {
  /** The page wants an address opened that is not its own. */
  openRequest: '#open-request',
  /** The page gained or lost the keyboard. */
  focus: '#focus',
  /** The colour behind the page is another one. */
  colour: '#colour',
  /** The window was covered, minimised, moved or shown again. */
  bounds: '#bounds',
  /** Asks for the path of the file that the relay holds under this number. */
  filePath: '#file-path',
} as const

export const isHostChannel = (channel: string): boolean => channel.startsWith('#')

/** What a page hears that asks for more than it may. */
export const CLOSED_CHANNEL = 'This page may not ask for that.'

/** Stands in a message for the byte array of this number, which travels beside it. */
const BYTES = '\0bytes'

/** Returns a message in pieces: their lengths, the byte arrays beside it, and the message itself. */
export function write(message: PageMessage | ProgramMessage): Uint8Array<ArrayBuffer>[] {
  const pieces: Uint8Array<ArrayBuffer>[] = []
  const text = JSON.stringify(message, function (this: Record<string, unknown>, key, value) {
    // A `Buffer` has become a list of numbers in `value` by now, which takes long: better hand on plain arrays.
    const bytes = bytesOf(this[key])
    return bytes ? { [BYTES]: pieces.push(bytes) - 1 } : value
  })
  pieces.push(new TextEncoder().encode(text))
  const lengths = Uint32Array.from([pieces.length, ...pieces.map(({ length }) => length)])
  return [new Uint8Array(lengths.buffer), ...pieces]
}

function bytesOf(value: unknown): Uint8Array<ArrayBuffer> | null {
  if (value instanceof ArrayBuffer) return new Uint8Array(value)
  if (!ArrayBuffer.isView(value)) return null
  return new Uint8Array(value.buffer as ArrayBuffer, value.byteOffset, value.byteLength)
}

export const lengthOf = (pieces: readonly Uint8Array[]): number =>
  pieces.reduce((sum, { length }) => sum + length, 0)

/** Such a message travels as a file, because the pipe to the browser is slow. */
export const isLong = (pieces: readonly Uint8Array[]): boolean => lengthOf(pieces) > INLINE_BYTES

/** Reads what `write` wrote, its pieces one after the other. */
export function read(bytes: Uint8Array): unknown {
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength)
  const count = view.getUint32(0, true)
  let end = 4 * (count + 1)
  const pieces = Array.from({ length: count }, (_, piece) => {
    const start = end
    end += view.getUint32(4 * (piece + 1), true)
    return bytes.subarray(start, end) as Uint8Array<ArrayBuffer>
  })
  const text = new TextDecoder().decode(pieces.pop())
  if (pieces.length === 0) return JSON.parse(text)
  return JSON.parse(text, (_key, value) => pieces[Number(value?.[BYTES])] ?? value)
}
