import { createHash } from 'node:crypto'

/** The digest of a text's UTF-8 bytes, or of a file's, in lower-case hexadecimal. */
export const sha256 = (content: string | Uint8Array): string =>
  createHash('sha256').update(content).digest('hex')
