import { decode, encode, ExtensionCodec } from '@msgpack/msgpack'

/** What a page says to the program. */
export type PageMessage =
  | readonly [kind: 'request', id: number, channel: string, ...args: unknown[]]
  | readonly [kind: 'note', channel: string, ...args: unknown[]]

/** What the program says to a page. */
export type ProgramMessage =
  | readonly [kind: 'answer', id: number, value?: unknown]
  | readonly [kind: 'failure', id: number, message: string]
  | readonly [kind: 'event', channel: string, ...payload: unknown[]]

/** How a page reaches the program; only the program's own script gets to see it. */
export interface PageConnection {
  address: string
  /** Shortcuts of the browser that open its developer tools stay alive. */
  developerTools: boolean
}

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
  /** Asks for the path of the file that the page holds under `PICKED_FILE`. */
  filePath: '#file-path',
} as const

/** The page keeps a picked file here for the moment in which its path is looked up. */
export const PICKED_FILE = '#picked-file'

/** Larger byte arrays travel beside their message, so that nobody copies them. */
const BESIDE_FROM_BYTES = 32 * 1024
const BESIDE = 0

interface Beside {
  parts: Uint8Array[]
}

const codec = new ExtensionCodec<Beside>()
codec.register({
  type: BESIDE,
  encode(value, { parts }) {
    const bytes = value instanceof ArrayBuffer ? new Uint8Array(value) : value
    if (!(bytes instanceof Uint8Array)) return null
    if (bytes === value && bytes.length < BESIDE_FROM_BYTES) return null
    return encode(parts.push(bytes) - 1)
  },
  decode: (index, _type, { parts }) => parts[Number(decode(index))],
})

/** Deep enough for any document that people write; a record in a circle still ends. */
const MAX_DEPTH = 1000

/**
 * Writes a message as frames of a socket. A text frame announces how many byte arrays come before
 * the message itself. Records keep their shape; members that are undefined are left out.
 */
export function writeFrames(
  message: PageMessage | ProgramMessage,
  send: (frame: string | Uint8Array) => void,
): void {
  const context: Beside = { parts: [] }
  const text = encode(message, {
    extensionCodec: codec,
    context,
    ignoreUndefined: true,
    maxDepth: MAX_DEPTH,
  })
  if (context.parts.length > 0) send(String(context.parts.length))
  for (const part of context.parts) send(part)
  send(text)
}

/** Puts the frames of a socket together again; answers the message once it is complete. */
export function createFrameReader(): (frame: string | Uint8Array) => unknown {
  let awaited = 0
  let parts: Uint8Array[] = []
  return (frame) => {
    if (typeof frame === 'string') {
      awaited = Number(frame)
      return undefined
    }
    if (parts.length < awaited) {
      parts.push(frame)
      return undefined
    }
    const context: Beside = { parts }
    awaited = 0
    parts = []
    return decode(frame, { extensionCodec: codec, context })
  }
}
