import { hasSameContent } from '@renderer/kit/lib/sameContent'
import { mergeChanges } from '@renderer/services/drafts/mergeChanges'
import type { AgentDraftFields } from '@renderer/services/loomwell/agents/agentCatalogClient'
import type {
  AgentCapabilities,
  AgentCapabilityGroup,
  AgentDraft,
} from '@renderer/services/loomwell/agents/agentRecords'
import {
  CAPABILITY_NAMES,
  type CapabilityName,
  type CapabilitySet,
  capabilityOfGroup,
  DEFAULT_CAPABILITIES,
} from '@renderer/services/loomwell/agents/capabilities'

/** What people edit of an agent. */
export interface DraftForm extends AgentDraftFields {
  readonly description: string
  readonly capabilities: CapabilitySet
}

const withCapability = (
  capabilities: CapabilitySet,
  name: CapabilityName,
  value: CapabilitySet[CapabilityName],
): CapabilitySet => ({ ...capabilities, [name]: value })

/** The capabilities of a draft, without those that the deployment does not offer now. */
export function capabilitiesForEdit(
  stored: AgentCapabilities | null | undefined,
  groups: readonly AgentCapabilityGroup[],
): CapabilitySet {
  const all = { ...DEFAULT_CAPABILITIES, ...stored }
  const offered = groups.reduce((capabilities, group) => {
    const name = group.available ? null : capabilityOfGroup(group)
    return name
      ? withCapability(capabilities, name, name === 'loomwell' ? 'off' : false)
      : capabilities
  }, all)
  return offered.loomwell === 'off' ? { ...offered, history: false } : offered
}

export const formOf = (draft: AgentDraft, groups: readonly AgentCapabilityGroup[]): DraftForm => ({
  name: draft.name,
  description: draft.description ?? '',
  instructions: draft.instructions,
  model_policy: draft.model_policy,
  thinking_policy: draft.thinking_policy,
  capabilities: capabilitiesForEdit(draft.capabilities, groups),
  mcp_connector_ids: draft.mcp_connector_ids,
})

/** Changes one capability, and with it those that it excludes or needs. */
export function updateCapability(
  capabilities: CapabilitySet,
  name: CapabilityName,
  value: CapabilitySet[CapabilityName],
): CapabilitySet {
  const next = { ...withCapability(capabilities, name, value) }
  if (name === 'loomwell' && value === 'off') next.history = false
  if (name === 'loomwell' && value !== 'off') {
    next.web_search = false
    next.external_image_search = false
  }
  if (name === 'web_search' && value) next.external_image_search = false
  if (name === 'external_image_search' && value) next.web_search = false
  if (name === 'history' && value && next.loomwell === 'off') next.loomwell = 'read_only'
  return next
}

/** Why a capability cannot be switched now; null when it can. */
export function capabilityLock(
  { loomwell, web_search, external_image_search }: CapabilitySet,
  name: CapabilityName,
): string | null {
  if (name === 'history' && loomwell === 'off') return 'Enable Loomwell read access first.'
  const isSearch = name === 'web_search' || name === 'external_image_search'
  if (isSearch && loomwell !== 'off')
    return 'Public search is unavailable when Loomwell access is enabled.'
  if (name === 'web_search' && external_image_search) return 'Disable image search first.'
  if (name === 'external_image_search' && web_search) return 'Disable Web search first.'
  return null
}

const excludeEachOther = ({
  loomwell,
  history,
  web_search,
  external_image_search,
}: CapabilitySet): boolean =>
  (loomwell === 'off' ? history : web_search || external_image_search) ||
  (web_search && external_image_search)

export type FormField = keyof DraftForm

/**
 * Puts what a person has typed on a newer draft. What only one side has changed is as that side left it; the fields
 * in which both are at odds are returned, and the person's version stands there.
 */
export function mergeForms(
  base: DraftForm,
  form: DraftForm,
  newer: DraftForm,
): { form: DraftForm; conflicts: readonly FormField[] } {
  const conflicts = new Set<FormField>()
  const merged = mergeChanges(base, form, newer, {
    isWhole: ([member]) => member === 'model_policy' || member === 'thinking_policy',
    onConflict: ([member]) => void conflicts.add(member as FormField),
  })
  const isAtOdds =
    excludeEachOther(merged.capabilities) &&
    !excludeEachOther(form.capabilities) &&
    !excludeEachOther(newer.capabilities)
  if (!isAtOdds) return { form: merged, conflicts: [...conflicts] }
  conflicts.add('capabilities')
  return { form: { ...merged, capabilities: form.capabilities }, conflicts: [...conflicts] }
}

/** As it is sent: without blanks around names, and without an empty description. */
export function fieldsOf({ description, ...form }: DraftForm): AgentDraftFields {
  const trimmed = description.trim()
  return { ...form, name: form.name.trim(), ...(trimmed && { description: trimmed }) }
}

/** Whether a draft says what the form does. It may hold what the deployment no longer offers. */
export const isSaved = (form: DraftForm, draft: AgentDraft): boolean =>
  hasSameContent(form, {
    ...formOf(draft, []),
    capabilities: { ...DEFAULT_CAPABILITIES, ...draft.capabilities },
  })

/** How many capabilities two sets differ in, in the order in which they are listed. */
export const changedCapabilities = (
  before: CapabilitySet,
  after: CapabilitySet,
): readonly CapabilityName[] => CAPABILITY_NAMES.filter((name) => before[name] !== after[name])
