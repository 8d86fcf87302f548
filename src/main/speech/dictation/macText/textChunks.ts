const LONGEST_TEXT_UNITS = 100_000
/** How much text one key event can carry. */
const CHUNK_UNITS = 20

/** Some programs run what they are given at a line break, so such a text is left to the person. */
// oxlint-disable-next-line no-control-regex
const UNSAFE = /[\u0000-\u001f\u007f-\u009f\u2028\u2029]/

/** Splits a text into what single key events can carry, without cutting through a character. */
export function nativeTextChunks(text: string): string[] {
  if (text.length > LONGEST_TEXT_UNITS || UNSAFE.test(text)) {
    throw new Error(
      'This transcript requires manual insertion (line breaks, control characters, or length).',
    )
  }
  if (/\p{Surrogate}/u.test(text)) {
    throw new Error('This transcript contains invalid Unicode and requires manual insertion.')
  }
  const chunks: string[] = []
  let chunk = ''
  for (const character of text) {
    if (chunk.length + character.length > CHUNK_UNITS) {
      chunks.push(chunk)
      chunk = ''
    }
    chunk += character
  }
  return chunk ? [...chunks, chunk] : chunks
}
