/*
 * Renders one row for each capability an agent can be given, and a limit for its web searches. The
 * whole set comes in as `value`, and each change hands a whole new set to `onChange`; nothing is
 * kept here. What excludes what is decided by `capabilityLock` and `updateCapability`, and the
 * rows only show the outcome.
 */
import { useId } from 'react'
import { choiceOf } from '@renderer/kit/controls/choiceOf'
import { NumberField } from '@renderer/kit/controls/NumberField'
import { Select } from '@renderer/kit/controls/Select'
import { SlideToggle } from '@renderer/kit/controls/SlideToggle'
import type { AgentCapabilityGroup } from '@renderer/services/loomwell/agents/agentRecords'
import {
  CAPABILITY_LABELS,
  CAPABILITY_NAMES,
  type CapabilityName,
  type CapabilitySet,
  capabilityOfGroup,
} from '@renderer/services/loomwell/agents/capabilities'
import { firstBlank } from '@renderer/services/loomwell/agents/policyTexts'
import { capabilityLock, updateCapability } from './draftForm'

const MODES = ['off', 'read_only', 'read_write'] as const
type Mode = (typeof MODES)[number]

/** What is offered where the deployment names no groups. */
const ALL_GROUPS: readonly AgentCapabilityGroup[] = CAPABILITY_NAMES.map((id) => ({
  id,
  label: CAPABILITY_LABELS[id],
  available: true,
}))

/**
 * No modes, or an empty list of them, means no restriction. With "off" and "read_only" given, only
 * "read_write" is hidden.
 */
const optionsOf = (modes: readonly string[] | null | undefined) =>
  MODES.map((mode) => ({
    value: mode,
    label: firstBlank(mode),
    hidden: Boolean(modes?.length) && !modes?.includes(mode),
  }))

interface CapabilityFieldsProps {
  /**
   * When empty, a row is shown for each capability known here, as if all were available.
   */
  groups: readonly AgentCapabilityGroup[]
  value: CapabilitySet
  onChange(value: CapabilitySet): void
}

/** What an agent may use. */
export function CapabilityFields({ groups, value, onChange }: CapabilityFieldsProps) {
  return (
    <fieldset className="capability-fields">
      <legend className="field-label">Capabilities</legend>
      <p className="field-hint">
        Loomwell access excludes public Web and image search. Web and image search are mutually
        exclusive. Conversation history requires Loomwell read access.
      </p>
      <ul>
        {(groups.length > 0 ? groups : ALL_GROUPS).map((group) => {
          // A group that stands for no known capability gets no row, since there would be no value
          // to show or change.
          const name = capabilityOfGroup(group)
          return name && <Capability key={group.id} {...{ name, group, value, onChange }} />
        })}
      </ul>
      <NumberField
        label="Web searches per Sub-agent run"
        className="capability-limit"
        min={1}
        max={20}
        value={value.max_web_searches}
        disabled={!value.web_search}
        hint="Default 5 · maximum 20"
        onChange={(max_web_searches) => onChange({ ...value, max_web_searches })}
      />
    </fieldset>
  )
}

interface CapabilityProps extends Pick<CapabilityFieldsProps, 'value' | 'onChange'> {
  name: CapabilityName
  group: AgentCapabilityGroup
}

/**
 * Has three shapes: a plain word when the group is unavailable, a choice of modes for Loomwell,
 * and a toggle for the rest. A lock disables the toggle only while it is off, so a locked
 * capability that is on can still be switched off.
 */
function Capability({ name, group, value, onChange }: CapabilityProps) {
  const noteId = useId()
  const { label, description, available, modes } = group
  // Depends on the other capabilities in `value`, so a change in one row can lock another. Its
  // text serves as the note, as part of the toggle's label and as the reason for disabling it.
  const lock = capabilityLock(value, name)
  // Takes a mode from the select or a boolean from the toggle. Going through `updateCapability`
  // with the whole set leaves room for the rules between capabilities, which a plain spread would
  // pass by.
  const set = (next: CapabilitySet[CapabilityName]) => onChange(updateCapability(value, name, next))
  // A mode such as "read_only" is not `true`, so this says nothing about Loomwell, whose select
  // does not read it.
  const isOn = value[name] === true
  const state = isOn ? 'enabled' : 'disabled'
  return (
    <li>
      <div>
        <b>{label}</b>
        <span id={noteId}>{available ? (lock ?? description) : description}</span>
      </div>
      {!available ? (
        <span>Unavailable</span>
      ) : name === 'loomwell' ? (
        <Select<Mode>
          appearance="pill"
          aria-label={label}
          {...choiceOf(optionsOf(modes), value.loomwell)}
          onChange={set}
        />
      ) : (
        <SlideToggle
          className="slide-toggle--ink"
          label={`${label}: ${state}${lock ? ` (${lock})` : ''}`}
          checked={isOn}
          // The Builder may have switched on what does not go together: then it can be switched off here.
          disabled={!isOn && lock}
          aria-describedby={lock ? noteId : undefined}
          onChange={set}
        />
      )}
    </li>
  )
}
