import { createHash, randomBytes, randomUUID } from 'node:crypto'

export const newId = (): string => randomUUID()

/** The same id for the same name in every run, so that a program signed in yesterday finds its documents. */
export function stableId(name: string): string {
  const hex = createHash('sha1').update(`loomwell sample: ${name}`).digest('hex')
  const variant = ((parseInt(hex.charAt(16), 16) & 0x3) | 0x8).toString(16)
  return [
    hex.slice(0, 8),
    hex.slice(8, 12),
    `5${hex.slice(13, 16)}`,
    variant + hex.slice(17, 20),
    hex.slice(20, 32),
  ].join('-')
}

export const newSecret = (): string => randomBytes(32).toString('base64url')

/** A code that people read in an e-mail and type. */
export function newCode(length: number, alphabet: string): string {
  return Array.from(randomBytes(length), (byte) => alphabet.charAt(byte % alphabet.length)).join('')
}
