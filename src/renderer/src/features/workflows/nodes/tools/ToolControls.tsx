/*
 * Shows and edits what an agent step may use: access to Spaces, integration families, single
 * capabilities and connected tool servers. The rows are derived from `policy` and `offer` on each
 * render, then narrowed by the filter text, which is the only state of `ToolControls` itself.
 * Edits make a new policy or node and go up through `onChange`, so the controls show them once the
 * caller passes the result back. `Switches` also keeps the policy it was mounted with, only to
 * order its rows.
 */
import { Search } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import type { JsonRecord } from '@shared/json/records'
import { choiceOf } from '@renderer/kit/controls/choiceOf'
import { Disclosure } from '@renderer/kit/controls/Disclosure'
import { NumberField } from '@renderer/kit/controls/NumberField'
import { Select } from '@renderer/kit/controls/Select'
import { textFinder } from '@renderer/kit/lib/plainLetters'
import type { AgentNode } from '@renderer/services/loomwell/workflows/graph'
import {
  connectorsOf,
  loomwellLevel,
  withCapability,
  withConnector,
  withLoomwellLevel,
  withPolicy,
} from './capabilityPolicy'
import { familyRows } from './familyRows'
import { IntegrationFamilies } from './IntegrationFamilies'
import { OfferStatus } from './OfferStatus'
import { SendingAccountField } from './SendingAccountField'
import { SwitchRow } from './SwitchRow'
import './ToolControls.css'
import { inOrderOfUse, type ToolOffer, type ToolRow, toolRows } from './toolRows'

const LOOMWELL_LEVELS = [
  { value: 'off', label: 'Off' },
  { value: 'read_only', label: 'Read only' },
  { value: 'read_write', label: 'Read and write' },
] as const

/**
 * The text depends on the level, and the filter searches it too, so 'Manager' can match only at
 * 'read_write'.
 */
const describeLoomwell = (policy: JsonRecord) =>
  loomwellLevel(policy) === 'read_write'
    ? 'Choose at least one Allowed Space. Writing requires Writer or Manager access to the destination Space.'
    : 'Read documents in Allowed Spaces.'

interface ToolControlsProps {
  node: AgentNode
  /** That of the step. */
  policy: JsonRecord
  offer: ToolOffer
  /** Why the offer is missing. */
  error: string
  onChange(node: AgentNode): void
  onRetry(): void
  /** Chooses the Spaces that the step may use. */
  children: ReactNode
}

/** What an agent may use at a step. */
export function ToolControls(props: ToolControlsProps) {
  const { node, policy, offer, error, onRetry, children } = props
  const [filter, setFilter] = useState('')
  const rows = toolRows(policy, offer)
  const families = familyRows(policy, offer)
  const connectors = connectorsOf(policy)
  // Counts before filtering, so a search does not change the number. Connectors come from the
  // policy and are therefore left out of the rows, or they would count twice. With Loomwell at
  // 'read_only', one capability on, one family on and two connectors, this is 1 + 1 + 1 + 2 = 5.
  const count =
    Number(loomwellLevel(policy) !== 'off') +
    rows.filter(({ isConnector, isOn }) => isOn && !isConnector).length +
    families.filter(({ level }) => level !== 'off').length +
    connectors.length

  const change = (next: JsonRecord) => props.onChange(withPolicy(node, next))
  // Spaces alone are no search. This value is also the key of `IntegrationFamilies`, which is thus
  // mounted anew when a search begins or ends, but not with each further letter.
  const isSearching = filter.trim() !== ''
  const isWanted = textFinder(filter)
  const matches = (...texts: string[]) => isWanted(texts.join(' '))
  const hasLoomwell = matches('Loomwell', describeLoomwell(policy))
  // The provider is searched as well, so its name finds all its families.
  const foundFamilies = families.filter(({ description, family }) =>
    matches(family.provider, family.label, description),
  )
  const found = rows.filter(({ description, label }) => matches(label, description))

  return (
    <Disclosure
      className="tool-controls"
      isInitiallyOpen
      label={
        <h4>
          Tools and MCPs <span>· {count} enabled</span>
        </h4>
      }
    >
      <label className="tool-filter">
        <Search />
        <input
          type="text"
          aria-label="Filter tools and MCPs"
          placeholder="Filter tools and MCPs…"
          autoComplete="off"
          spellCheck={false}
          value={filter}
          onChange={({ target }) => setFilter(target.value)}
        />
      </label>
      <OfferStatus offer={offer} error={error} policy={policy} onRetry={onRetry} />
      {hasLoomwell && (
        <LoomwellRow policy={policy} onChange={change}>
          {children}
        </LoomwellRow>
      )}
      <IntegrationFamilies
        key={String(isSearching)}
        rows={foundFamilies}
        isSearching={isSearching}
        policy={policy}
        onChange={change}
      />
      <Switches {...props} rows={found} />
      {!hasLoomwell && foundFamilies.length === 0 && found.length === 0 && (
        <p className="tool-note">No tools or MCPs match this filter.</p>
      )}
    </Disclosure>
  )
}

interface LoomwellRowProps {
  policy: JsonRecord
  onChange(policy: JsonRecord): void
  children: ReactNode
}

/**
 * The children, which choose the Spaces, appear at every level but 'off'. That includes a stored
 * level that `LOOMWELL_LEVELS` does not list.
 */
function LoomwellRow({ policy, onChange, children }: LoomwellRowProps) {
  const level = loomwellLevel(policy)
  return (
    <div className="tool-row">
      <div>
        <b>Loomwell</b>
        <p>{describeLoomwell(policy)}</p>
      </div>
      <Select
        appearance="pill"
        aria-label="Loomwell"
        {...choiceOf(LOOMWELL_LEVELS, level)}
        onChange={(next) => onChange(withLoomwellLevel(policy, next))}
      />
      {level !== 'off' && children}
    </div>
  )
}

interface SwitchesProps extends Pick<ToolControlsProps, 'node' | 'policy' | 'offer' | 'onChange'> {
  rows: readonly ToolRow[]
}

function Switches({ rows, node, policy, offer, onChange }: SwitchesProps) {
  /** Rows keep their places while somebody switches them. */
  const [inUse] = useState(policy)
  const { email } = offer.choices
  const change = (next: JsonRecord) => onChange(withPolicy(node, next))
  // Use is judged by the policy at mount: a capability by its own key, a connector by its id in
  // the list. `useState` ignores later policies, so a row switched on now moves up only after the
  // next mount. Filtering does not cause one, as `Switches` is rendered even without rows.
  const ordered = inOrderOfUse(
    rows,
    (key) => Boolean(inUse[key]) || connectorsOf(inUse).includes(key),
  )

  // What belongs to a capability is shown below it only while it is on. A search limit that is
  // missing or no number reads as 0, which means unlimited.
  return ordered.map((row) => (
    <SwitchRow
      key={row.key}
      row={row}
      onChange={(isOn) => {
        // A connector is an id in a list, so a new policy is enough. A capability needs the whole
        // node, because `withCapability` may also fill in the sending account, raise the Loomwell
        // level or remove the scope.
        if (row.isConnector) change(withConnector(policy, row.key, isOn))
        else onChange(withCapability(node, row.key, isOn, email))
      }}
    >
      {row.key === 'send_email' && row.isOn && email?.providers && (
        <SendingAccountField policy={policy} providers={email.providers} onChange={change} />
      )}
      {row.key === 'web_search' && row.isOn && (
        <NumberField
          className="tool-limit"
          label="Web searches per attempt (0 = unlimited)"
          aria-label="Web searches per attempt"
          min={0}
          value={typeof policy.max_web_searches === 'number' ? policy.max_web_searches : 0}
          onChange={(max_web_searches) => change({ ...policy, max_web_searches })}
        />
      )}
    </SwitchRow>
  ))
}
