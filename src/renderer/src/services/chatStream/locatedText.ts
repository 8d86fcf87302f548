const encoder = new TextEncoder()
const strictDecoder = new TextDecoder('utf-8', { fatal: true, ignoreBOM: true })

/** A text that grows by pieces which say at which UTF-8 byte they begin. */
export interface LocatedText {
  text: string
  byteLength: number
}

export const NO_TEXT: LocatedText = { text: '', byteLength: 0 }

/** What a piece adds, or why it cannot follow: bytes are missing, differ, or end inside a character. */
export type Continuation = { added: string; byteLength: number } | 'gap' | 'changed' | 'utf8'

export function continueText(held: LocatedText, offset: number, piece: string): Continuation {
  if (offset > held.byteLength) return 'gap'
  const bytes = encoder.encode(piece)
  const overlap = Math.min(bytes.length, held.byteLength - offset)
  if (overlap > 0) {
    const heldBytes = encoder.encode(held.text)
    for (let index = 0; index < overlap; index += 1) {
      if (bytes[index] !== heldBytes[offset + index]) return 'changed'
    }
  }
  try {
    return {
      added: strictDecoder.decode(bytes.subarray(overlap)),
      byteLength: Math.max(held.byteLength, offset + bytes.length),
    }
  } catch {
    return 'utf8'
  }
}
