import { textFinder } from '../lib/plainLetters'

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
  const words = query.split(/[\s_/]+/).map(textFinder)
  return options.filter(({ label, keywords = '', hint = '' }) =>
    words.every((isWordIn) => isWordIn(`${label} ${keywords} ${hint}`)),
  )
}
