import { plainLetters } from '../lib/plainLetters'

export interface ComboBoxOption<Value extends string = string> {
  value: Value
  label: string
  /** Further words that find the option. */
  keywords?: string
  hint?: string
}

/** The options, in the given order, that hold every word of the query in any order. */
export function matchingOptions<Option extends ComboBoxOption>(
  options: readonly Option[],
  query: string,
): readonly Option[] {
  const words = normalizeText(query).split(/\s+/).filter(Boolean)
  if (words.length === 0) return options
  return options.filter(({ label, keywords = '', hint = '' }) => {
    const text = normalizeText(`${label} ${keywords} ${hint}`)
    return words.every((word) => text.includes(word))
  })
}

function normalizeText(text: string): string {
  return plainLetters(text.normalize()).replace(/[_/]+/g, ' ')
}
