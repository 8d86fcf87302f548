import { Search } from 'lucide-react'
import { type ReactNode, useId, useState } from 'react'
import type { JsonRecord } from '@shared/json/records'
import { Button } from '@renderer/kit/controls/Button'
import { Disclosure } from '@renderer/kit/controls/Disclosure'
import { NumberField } from '@renderer/kit/controls/NumberField'
import { Select } from '@renderer/kit/controls/Select'
import { SlideToggle } from '@renderer/kit/controls/SlideToggle'
import type { AgentNode } from '@renderer/services/loomwell/workflows/graph'
import {
  connectorsOf,
  loomwellLevel,
  MAX_CONNECTORS,
  withCapability,
  withConnector,
  withLoomwellLevel,
  withPolicy,
} from './capabilityPolicy'
import { familyRows } from './familyRows'
import { IntegrationFamilies } from './IntegrationFamilies'
import { SendingAccountField } from './SendingAccountField'
import './ToolControls.css'
import { inOrderOfUse, type ToolOffer, type ToolRow, toolRows } from './toolRows'

const LOOMWELL_LEVELS = [
  { value: 'off', label: 'Off' },
  { value: 'read_only', label: 'Read only' },
  { value: 'read_write', label: 'Read and write' },
] as const

interface ToolControlsProps {
  node: AgentNode
  /** That of the step. */
  policy: JsonRecord
  offer: ToolOffer
  /** Why the offer is missing. */
  error: string
  disabled: boolean
  onChange(node: AgentNode): void
  onRetry(): void
  /** Chooses the Spaces that the step may use. */
  children: ReactNode
}

/** What an agent may use at a step. */
export function ToolControls(props: ToolControlsProps) {
  const { node, policy, offer, error, disabled, onChange, onRetry, children } = props
  const [filter, setFilter] = useState('')
  /** Rows keep their places while somebody switches them. */
  const [inUse] = useState(policy)
  const isSearching = filter.trim() !== ''
  const matches = (...texts: string[]) =>
    texts.join(' ').toLowerCase().includes(filter.trim().toLowerCase())

  const change = (next: JsonRecord) => onChange(withPolicy(node, next))
  const level = loomwellLevel(policy)
  const rows = toolRows(policy, offer)
  const families = familyRows(policy, offer)
  const connectors = connectorsOf(policy)
  const count =
    Number(level !== 'off') +
    rows.filter(({ isConnector, isOn }) => isOn && !isConnector).length +
    families.filter((family) => family.level !== 'off').length +
    connectors.length

  const description =
    level === 'read_write'
      ? 'Choose at least one Allowed Space. Writing requires Writer or Manager access to the destination Space.'
      : 'Read documents in Allowed Spaces.'
  const hasLoomwell = matches('Loomwell', description)
  const foundFamilies = families.filter(({ description: text, family }) =>
    matches(family.provider, family.label, text),
  )
  const found = inOrderOfUse(
    rows.filter(({ description: text, label }) => matches(label, text)),
    (key) => Boolean(inUse[key]) || connectorsOf(inUse).includes(key),
  )

  function switchTool({ isConnector, key }: ToolRow, isOn: boolean) {
    if (isConnector) change(withConnector(policy, key, isOn))
    else onChange(withCapability(node, key, isOn, offer.choices.email))
  }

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
      <OfferStatus offer={offer} error={error} count={connectors.length} onRetry={onRetry} />
      {hasLoomwell && (
        <div className="tool-row">
          <div>
            <b>Loomwell</b>
            <p>{description}</p>
          </div>
          <Select
            appearance="pill"
            aria-label="Loomwell"
            options={LOOMWELL_LEVELS}
            value={level}
            onChange={(next) => change(withLoomwellLevel(policy, next))}
          />
          {level !== 'off' && children}
        </div>
      )}
      <IntegrationFamilies
        key={String(isSearching)}
        rows={foundFamilies}
        isSearching={isSearching}
        policy={policy}
        onChange={change}
      />
      {found.map((row) => (
        <SwitchRow
          key={row.key}
          row={row}
          disabled={disabled}
          onChange={(isOn) => switchTool(row, isOn)}
        >
          {row.key === 'send_email' && row.isOn && offer.choices.email?.providers && (
            <SendingAccountField
              policy={policy}
              providers={offer.choices.email.providers}
              onChange={change}
            />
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
      ))}
      {!hasLoomwell && foundFamilies.length === 0 && found.length === 0 && (
        <p className="tool-note">No tools or MCPs match this filter.</p>
      )}
    </Disclosure>
  )
}

interface SwitchRowProps {
  row: ToolRow
  disabled: boolean
  onChange(isOn: boolean): void
  children?: ReactNode
}

function SwitchRow({ row, disabled, onChange, children }: SwitchRowProps) {
  const id = useId()
  const { description, isOn, isUnavailable, label } = row
  return (
    <div className="tool-row">
      <div>
        <b>{label}</b>
        {description && <p id={id}>{description}</p>}
      </div>
      <SlideToggle
        label={label}
        className="slide-toggle--ink"
        aria-describedby={description ? id : undefined}
        checked={isOn}
        disabled={disabled || (isUnavailable && !isOn)}
        onChange={onChange}
      />
      {children}
    </div>
  )
}

interface OfferStatusProps {
  offer: ToolOffer
  error: string
  /** How many connected tool servers the step may use. */
  count: number
  onRetry(): void
}

function OfferStatus({ offer, error, count, onRetry }: OfferStatusProps) {
  const { choices, status } = offer
  if (error) {
    return (
      <p className="tool-note" role="alert">
        {error}{' '}
        <Button variant="link" onClick={onRetry}>
          Retry
        </Button>
      </p>
    )
  }
  const isFull = count >= MAX_CONNECTORS && choices.connectors.some(({ available }) => available)
  const text =
    status === 'loading'
      ? 'Loading connected MCPs…'
      : !choices.isSupported
        ? 'This Deployment does not support Workflow MCP access.'
        : isFull && 'A maximum of 100 MCPs can be enabled for one Agent Node.'
  return (
    text && (
      <p className={status === 'loading' ? 'tool-note is-loading' : 'tool-note'} role="status">
        {text}
      </p>
    )
  )
}
