import { createHash } from 'node:crypto'
import { LocalFileError } from './errors'

const BYTE_ORDER_MARK = Buffer.from([0xef, 0xbb, 0xbf])
const LONE_SURROGATE = /\p{Surrogate}/u

/** Whether this is a text that UTF-8 can hold. */
export const isWellFormed = (value: unknown): value is string =>
  typeof value === 'string' && !LONE_SURROGATE.test(value)

export const isSha256 = (value: unknown): value is string =>
  typeof value === 'string' && /^[0-9a-f]{64}$/.test(value)

export const sha256 = (bytes: Uint8Array | string): string =>
  createHash('sha256').update(bytes).digest('hex')

export function decodeUtf8(bytes: Uint8Array): string {
  try {
    return new TextDecoder('utf-8', { fatal: true }).decode(bytes)
  } catch {
    throw new LocalFileError('not_utf8')
  }
}

/** Replaces the only place where the old text stands. A byte-order mark in front stays. */
export function replaceOnce(bytes: Buffer, oldText: string, newText: string): Buffer {
  const mark = bytes.subarray(0, 3).equals(BYTE_ORDER_MARK) ? BYTE_ORDER_MARK : Buffer.alloc(0)
  const text = decodeUtf8(bytes)
  const start = text.indexOf(oldText)
  if (start < 0) throw new LocalFileError('replacement_not_found')
  if (text.includes(oldText, start + 1)) throw new LocalFileError('replacement_not_unique')
  const changed = text.slice(0, start) + newText + text.slice(start + oldText.length)
  return Buffer.concat([mark, Buffer.from(changed)])
}
