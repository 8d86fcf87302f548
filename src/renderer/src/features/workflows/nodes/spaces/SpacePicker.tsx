/*
 * Turns the entries stored with a step into removable tokens and checkable options, and reports
 * each change as a complete new entry list with `areIds` left as it was. Entries are first paired
 * with the Space that `findSpace` gives for them, and the tokens, the checks and the lost entries
 * all derive from those pairs. Only the open state and the search text live here; the chosen
 * entries belong to the caller.
 */
import { useId, useState } from 'react'
import {
  type ReferenceOption,
  ReferenceMultiSelect,
  type ReferenceToken,
} from '@renderer/kit/controls/ReferenceMultiSelect'
import { textFinder } from '@renderer/kit/lib/plainLetters'
import {
  findSpace,
  referenceTo,
  spaceLabel,
  type SpaceReference,
  type StepSpaces,
} from './stepSpaces'

interface SpacePickerProps {
  /** Null while nobody knows them. */
  spaces: readonly SpaceReference[] | null
  value: StepSpaces
  /** Why there are none. */
  error: string
  disabled: boolean
  onChange(value: StepSpaces): void
}

/** The Spaces that a step may use. */
export function SpacePicker({ spaces, value, error, disabled, onChange }: SpacePickerProps) {
  const id = useId()
  const [open, setOpen] = useState(false)
  const [query, setQuery] = useState('')
  const { areIds, entries } = value
  const known = spaces ?? []
  const change = (next: readonly string[]) => onChange({ areIds, entries: next })
  const found = entries.map((entry) => ({ entry, space: findSpace(entry, areIds, known) }))

  // The place in the key keeps tokens apart when two entries are equal. While `spaces` is null an
  // entry is shown as stored, since its absence proves nothing yet.
  const tokens: ReferenceToken[] = found.map(({ entry, space }, place) => ({
    key: `${place} ${entry}`,
    label: space ? spaceLabel(space, known) : spaces ? `${entry} (unavailable)` : entry,
    // Removes by place, so of two equal entries only the clicked one goes.
    onRemove: () => change(entries.filter((_, at) => at !== place)),
  }))
  // Drops all entries that fit, not just the first. If 'sales' and 'Sales' both mean one Space,
  // unchecking it removes both; otherwise it would stay checked.
  const without = (isGone: (space: SpaceReference | undefined, entry: string) => boolean) =>
    found.filter(({ entry, space }) => !isGone(space, entry)).map(({ entry }) => entry)
  const ofSpaces: ReferenceOption[] = known.map((space) => ({
    key: space.id,
    label: space.name,
    detail: space.root,
    checked: found.some((each) => each.space === space),
    onChange: (checked) =>
      change(
        checked ? [...entries, referenceTo(space, areIds)] : without((each) => each === space),
      ),
  }))
  const lost = new Set(found.filter(({ space }) => !space).map(({ entry }) => entry))
  // While the Spaces are unknown every entry counts as lost, so none is listed until `spaces` is
  // there.
  const ofLost: ReferenceOption[] = [...(spaces ? lost : [])].map((entry) => ({
    key: `lost ${entry}`,
    label: entry,
    detail: '(unavailable)',
    checked: true,
    onChange: () => change(without((_, each) => each === entry)),
  }))

  const isWanted = textFinder(query)
  return (
    <ReferenceMultiSelect
      id={id}
      open={open}
      query={query}
      tokens={tokens}
      circleChecks
      placeholder={entries.length > 0 ? '' : 'Search Spaces…'}
      searchLabel="Search Spaces"
      filterLabel="Filter Spaces"
      panelLabel="Allowed Spaces"
      clearLabel="Clear Space search"
      emptyLabel="No matching Spaces."
      loading={!spaces && !error}
      loadingLabel="Loading Spaces…"
      error={spaces ? undefined : error}
      options={[...ofSpaces, ...ofLost].filter(({ detail, label }) =>
        isWanted(`${label} ${detail}`),
      )}
      disabled={disabled}
      onOpen={() => setOpen(true)}
      onClose={() => {
        setOpen(false)
        setQuery('')
      }}
      onQueryChange={setQuery}
    />
  )
}
