/*
 * Groups the family rows by provider, with one disclosure for each provider that has rows. A level
 * picked in a row is turned into a whole new policy by `withIntegrationLevel` and handed to
 * `onChange`. Nothing is stored here, so a new level shows only when the caller passes rows
 * derived from the new policy.
 */
import { useId } from 'react'
import type { JsonRecord } from '@shared/json/records'
import { AppLogo } from '@renderer/kit/controls/AppLogo'
import { Disclosure } from '@renderer/kit/controls/Disclosure'
import { Select } from '@renderer/kit/controls/Select'
import {
  integrationLevelLabel,
  withIntegrationLevel,
} from '@renderer/services/loomwell/workflows/integrationFamilies'
import type { FamilyRow } from './familyRows'

/**
 * `provider` has to equal the `provider` of a family exactly. Rows of a provider that is not
 * listed here are not shown.
 */
const PROVIDERS = [
  { provider: 'Google', appKey: 'google' },
  { provider: 'Microsoft', appKey: 'outlook' },
] as const

interface IntegrationFamiliesProps {
  rows: readonly FamilyRow[]
  /** They are open then. Give them another key when this changes. */
  isSearching: boolean
  policy: JsonRecord
  onChange(policy: JsonRecord): void
}

/** The applications of connected accounts, by their makers. */
export function IntegrationFamilies(props: IntegrationFamiliesProps) {
  const { rows, isSearching, policy, onChange } = props
  return PROVIDERS.map(({ appKey, provider }) => {
    const own = rows.filter(({ family }) => family.provider === provider)
    if (own.length === 0) return null
    // Summary for the closed state, made of the rows that were passed in. While a filter narrows
    // them, it names only what was found.
    const enabled = own
      .filter(({ level }) => level !== 'off')
      .map(({ family, level }) => `${family.label} · ${integrationLevelLabel(level)}`)
    return (
      <Disclosure
        key={provider}
        className="tool-families"
        isInitiallyOpen={isSearching}
        label={(isOpen) => (
          <>
            <AppLogo appKey={appKey} label={provider} />
            <span>
              <b>{provider}</b>
              {!isOpen && <small>{enabled.join(', ') || 'None enabled'}</small>}
            </span>
          </>
        )}
      >
        {own.map((row) => (
          <FamilyLevel
            key={row.family.key}
            row={row}
            onChange={(level) => onChange(withIntegrationLevel(policy, row.family, level))}
          />
        ))}
      </Disclosure>
    )
  })
}

interface FamilyLevelProps {
  row: FamilyRow
  onChange(level: FamilyRow['level']): void
}

function FamilyLevel({ row, onChange }: FamilyLevelProps) {
  const id = useId()
  const { description, family, level, options } = row
  // A single option leaves nothing to choose, so the control is disabled and gets the description
  // as the value of `disabled`. With `['off']` that is a text such as 'Connect Microsoft in
  // Settings.'; with `['off', 'read_only']` it is false.
  return (
    <div className="tool-row">
      <div>
        <b>{family.label}</b>
        <p id={id}>{description}</p>
      </div>
      <Select
        appearance="pill"
        aria-label={family.name}
        aria-describedby={id}
        disabled={options.length === 1 && description}
        options={options.map((value) => ({ value, label: integrationLevelLabel(value) ?? value }))}
        value={level}
        onChange={onChange}
      />
    </div>
  )
}
