import { plainWords } from '../lib/plainWords'
import type { SelectOption, SelectProps } from './Select'

/** For a `Select` whose value comes from outside: one that is not among the options is shown, but not offered. */
export function choiceOf<Value extends string>(
  options: readonly SelectOption<Value>[],
  value: string,
): Pick<SelectProps<Value>, 'options' | 'value'> {
  const known = options.find((option) => option.value === value)
  if (known) return { options, value: known.value }
  // Nobody can choose it, so `onChange` never hands it on.
  const unknown = value as Value
  const option = { value: unknown, label: plainWords(value), hidden: true }
  return { options: [...options, option], value: unknown }
}
