/*
 * The binary form of the browser's debugging protocol: CBOR (RFC 8949), where each record and list lies in an
 * envelope that says how long it is. Byte arrays cross as they are: the browser takes in a large script in half
 * of the time that it needs for one in base64 within JSON.
 */

/** An envelope begins so; the length of its content follows in four bytes. */
const ENVELOPE = [0xd8, 0x18, 0x5a]
const ENVELOPE_BYTES = ENVELOPE.length + 4
const RECORD = 0xbf
const LIST = 0x9f
/** Stands at the end of both. */
const END = 0xff
/** Stands before a byte array. */
const BINARY = 0xd6
const FALSE = 0xf4
const TRUE = 0xf5
const NULL = 0xf6
const DOUBLE = 0xfb

/** What else there is says its kind in the upper three bits, and its value or length in the others or after them. */
const POSITIVE = 0
const NEGATIVE = 1
const BYTES = 2
const TEXT = 3
/** Four bytes follow. */
const LONG = 26

const FIRST_BYTES = 1024

/** Writes whatever JSON can hold, and byte arrays. */
export function writeCbor(message: object): Buffer {
  let buffer = Buffer.allocUnsafe(FIRST_BYTES)
  let at = 0

  /** Makes room for this many bytes and returns where they begin. */
  function take(bytes: number): number {
    const start = at
    at += bytes
    if (at > buffer.length) {
      const larger = Buffer.allocUnsafe(2 * at)
      buffer.copy(larger, 0, 0, start)
      buffer = larger
    }
    return start
  }

  function putByte(byte: number) {
    const start = take(1)
    buffer[start] = byte
  }

  function putHead(kind: number, size: number) {
    if (size < 24) return putByte((kind << 5) | size)
    putByte((kind << 5) | LONG)
    const start = take(4)
    buffer.writeUInt32BE(size, start)
  }

  function putText(text: string) {
    const length = Buffer.byteLength(text)
    putHead(TEXT, length)
    const start = take(length)
    buffer.write(text, start)
  }

  function putBytes(bytes: Uint8Array) {
    putByte(BINARY)
    putHead(BYTES, bytes.length)
    const start = take(bytes.length)
    buffer.set(bytes, start)
  }

  function putNumber(value: number) {
    if (value === (value | 0)) {
      if (value < 0) putHead(NEGATIVE, ~value)
      else putHead(POSITIVE, value)
    } else {
      putByte(DOUBLE)
      const start = take(8)
      buffer.writeDoubleBE(value, start)
    }
  }

  function putEnvelope(value: object) {
    ENVELOPE.forEach(putByte)
    const start = take(4)
    if (Array.isArray(value)) {
      putByte(LIST)
      value.forEach(put)
    } else {
      putByte(RECORD)
      for (const [name, item] of Object.entries(value)) {
        if (item === undefined) continue
        putText(name)
        put(item)
      }
    }
    putByte(END)
    buffer.writeUInt32BE(at - start - 4, start)
  }

  function put(value: unknown) {
    if (typeof value === 'string') putText(value)
    else if (typeof value === 'number') putNumber(value)
    else if (typeof value === 'boolean') putByte(value ? TRUE : FALSE)
    else if (value instanceof Uint8Array) putBytes(value)
    else if (typeof value === 'object' && value) putEnvelope(value)
    else putByte(NULL)
  }

  put(message)
  return buffer.subarray(0, at)
}

/** The length of a message that begins so, or what has to be there before it can be told. */
export const cborLength = (start: Buffer): number =>
  start.length < ENVELOPE_BYTES
    ? ENVELOPE_BYTES
    : ENVELOPE_BYTES + start.readUInt32BE(ENVELOPE.length)

/** Reads a message. Its byte arrays become base64 texts, as the protocol's types have them. */
export function readCbor(message: Buffer): unknown {
  let at = 0

  /** The value or length that a first byte announces. */
  function readSize(first: number): number {
    const size = first & 31
    if (size < 24) return size
    const bytes = 1 << (size - 24)
    at += bytes
    return message.readUIntBE(at - bytes, bytes)
  }

  function readText(first: number, encoding: BufferEncoding): string {
    const length = readSize(first)
    at += length
    return message.toString(encoding, at - length, at)
  }

  function readList(): unknown[] {
    const list = []
    while (message[at] !== END) list.push(readItem())
    at += 1
    return list
  }

  function readRecord(): object {
    const entries: [name: string, value: unknown][] = []
    while (message[at] !== END) entries.push([String(readItem()), readItem()])
    at += 1
    return Object.fromEntries(entries)
  }

  const readByte = () => message.readUInt8(at++)

  function readItem(): unknown {
    const first = readByte()
    if (first === ENVELOPE[0]) {
      at += ENVELOPE_BYTES - 1
      return readItem()
    }
    if (first === RECORD) return readRecord()
    if (first === LIST) return readList()
    if (first === BINARY) return readText(readByte(), 'base64')
    if (first === FALSE || first === TRUE) return first === TRUE
    if (first === NULL) return null
    if (first === DOUBLE) {
      at += 8
      return message.readDoubleBE(at - 8)
    }
    const kind = first >> 5
    if (kind === TEXT) return readText(first, 'utf8')
    // So come texts that are not plain ASCII.
    if (kind === BYTES) return readText(first, 'utf16le')
    if (kind === NEGATIVE) return ~readSize(first)
    if (kind === POSITIVE) return readSize(first)
    throw new Error(`The browser sent a value of an unknown kind: ${first}`)
  }

  return readItem()
}
