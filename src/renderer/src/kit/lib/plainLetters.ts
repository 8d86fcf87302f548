const ACCENTS = /[\u0300-\u036f]/g

const withoutAccents = (text: string) =>
  text.normalize('NFKD').replace(ACCENTS, '').normalize().toLowerCase()

/**
 * A text as people type it when they look for it: small letters, without accents, none of them wide. It has the same
 * length, so that positions in it are positions in the text.
 */
export function plainLetters(text: string): string {
  // Thousands of paths are read with each key.
  if (/^[ -~]*$/.test(text)) return text.toLowerCase()
  const plain = withoutAccents(text)
  if (plain.length === text.length) return plain
  return Array.from(text, (char) => {
    const letter = withoutAccents(char)
    return letter.length === char.length ? letter : char
  }).join('')
}

/** Tells whether a text holds what somebody looks for. Everything holds an empty query. */
export function textFinder(query: string): (text: string) => boolean {
  const wanted = plainLetters(query.trim().normalize())
  return (text) => plainLetters(text.normalize()).includes(wanted)
}
