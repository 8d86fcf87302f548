/*
 * Offers the permitted reasoning levels in a list box, optionally headed by an entry that takes
 * over an approved level. The caller owns the value; a choice goes to onChange or, for the
 * inherited entry, to onInherit.
 */
import { ListBoxButton } from '@renderer/kit/controls/ListBoxButton'
import type { ReasoningEffort } from '@renderer/services/chatStream'
import { EFFORT_OPTIONS } from './effortOptions'

const INHERITED = {
  value: 'inherit',
  label: 'Inherit approved level',
  help: 'Use the approved reasoning level',
} as const

interface ReasoningEffortSelectorProps {
  value: ReasoningEffort
  onChange: (effort: ReasoningEffort) => void
  allowedEfforts?: readonly ReasoningEffort[]
  waiting?: boolean
  /** Offers the level that was approved, instead of one of its own. */
  inheritance?: { isInherited: boolean; onInherit: () => void }
}

/** A field with the levels as a list, each with its explanation. Its label stands beside it. */
export function ReasoningEffortSelector({
  value,
  onChange,
  allowedEfforts,
  waiting,
  inheritance,
}: ReasoningEffortSelectorProps) {
  const allowed = EFFORT_OPTIONS.filter((option) => allowedEfforts?.includes(option.value) ?? true)
  // A missing list of allowed efforts permits all levels, and so does one that matches none of
  // them.
  const efforts = allowed.length > 0 ? allowed : EFFORT_OPTIONS
  const options = inheritance ? [INHERITED, ...efforts] : efforts
  const find = (wanted: string) => options.find((option) => option.value === wanted)
  // If the value is "low" but only "medium" and "high" are allowed, "medium" is displayed. That is
  // display only: onChange is not called until the person chooses.
  const selected =
    find(inheritance?.isInherited ? INHERITED.value : value) ??
    find('medium') ??
    find('high') ??
    options[0]
  if (!selected) return null
  return (
    <ListBoxButton
      label="Reasoning effort options"
      buttonLabel={`Reasoning: ${selected.label}`}
      value={selected.value}
      options={options}
      waiting={waiting}
      onChoose={(chosen) => {
        // "inherit" is no effort level, so it must not reach onChange.
        if (chosen === 'inherit') inheritance?.onInherit()
        else onChange(chosen)
      }}
    >
      <span>{selected.label}</span>
    </ListBoxButton>
  )
}
