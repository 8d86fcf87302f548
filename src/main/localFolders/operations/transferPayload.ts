import { isRecord } from '@shared/json/records'
import { LocalFileError, sha256 } from '../files'

/** Larger files travel as a stream. */
export const MAX_INLINE_BYTES = 8 * 1024 ** 2
const MAX_BASE64_LENGTH = 4 * Math.ceil(MAX_INLINE_BYTES / 3)
const BASE64 = /^[A-Za-z0-9+/]*={0,2}$/

/** The bytes of a file that came inside an answer, which must be the announced ones. */
export function parseTransferPayload(payload: unknown, expected: string): Buffer {
  const content = isRecord(payload) ? payload.content_base64 : undefined
  if (
    typeof content !== 'string' ||
    content.length > MAX_BASE64_LENGTH ||
    content.length % 4 !== 0 ||
    !BASE64.test(content)
  ) {
    throw new LocalFileError('invalid_transfer')
  }
  const bytes = Buffer.from(content, 'base64')
  const { bytes: length, sha256: digest } = payload as Record<string, unknown>
  const isExact =
    bytes.length <= MAX_INLINE_BYTES &&
    length === bytes.length &&
    digest === expected &&
    sha256(bytes) === expected &&
    bytes.toString('base64') === content
  if (!isExact) throw new LocalFileError('stale_source')
  return bytes
}
