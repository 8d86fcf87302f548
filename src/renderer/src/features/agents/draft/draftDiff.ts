/*
 * Works out how the form of an agent differs from its committed record, as rows of label, old text
 * and new text, with a count for the whole. Plain fields and joined lists go through one
 * comparison of texts, while capabilities are compared by value first and turned into text
 * afterwards.
 */
import type { AgentCatalogItem } from '@renderer/services/loomwell/agents/agentRecords'
import {
  CAPABILITY_LABELS,
  type CapabilitySet,
  DEFAULT_CAPABILITIES,
} from '@renderer/services/loomwell/agents/capabilities'
import {
  firstBlank,
  modelLabel,
  thinkingLabel,
} from '@renderer/services/loomwell/agents/policyTexts'
import type { NameOf, ShownChange } from './changes'
import { changedCapabilities, type DraftForm } from './draftForm'

const capabilityValue = (value: CapabilitySet[keyof CapabilitySet]): string => {
  // Strings have to be handled first: 'off' is truthy, so the test below would show it as On.
  if (typeof value === 'string') return value === 'off' ? 'Off' : firstBlank(value)
  return value ? 'On' : 'Off'
}

/**
 * In what the form differs from the agent as it is committed. Capabilities count as one field, however many of them
 * have changed.
 */
export function draftDiff(
  agent: AgentCatalogItem,
  form: DraftForm,
  connectorName: NameOf,
): { count: number; changes: readonly ShownChange[] } {
  // A capability that the committed record does not name is compared as its default.
  const before = { ...DEFAULT_CAPABILITIES, ...agent.capabilities }
  const after = form.capabilities
  // The joined names are compared, so another order of the same connectors counts as a change.
  const connectors = (ids: readonly string[]) => ids.map(connectorName).join(', ') || 'None'
  // A missing old value counts as empty: null against '' gives no row.
  const differing = (rows: readonly [string, string | null | undefined, string][]) =>
    rows.flatMap(([field, was, is]) =>
      (was ?? '') === is ? [] : [{ field, before: was ?? '', after: is }],
    )
  const fields = differing([
    ['Name', agent.name, form.name],
    ['Description', agent.description, form.description],
    ['Instructions', agent.instructions, form.instructions],
    ['Model', modelLabel(agent.model_policy), modelLabel(form.model_policy)],
    ['Reasoning', thinkingLabel(agent.thinking_policy), thinkingLabel(form.thinking_policy)],
  ])
  const capabilities = changedCapabilities(before, after).map((name) => ({
    field: CAPABILITY_LABELS[name],
    before: capabilityValue(before[name]),
    after: capabilityValue(after[name]),
  }))
  const others = differing([
    ['Web searches per run', String(before.max_web_searches), String(after.max_web_searches)],
    ['MCP allowlist', connectors(agent.mcp_connector_ids), connectors(form.mcp_connector_ids)],
  ])
  // A new name and three changed capabilities give a count of 2, but four rows.
  return {
    count: fields.length + Math.min(1, capabilities.length) + others.length,
    changes: [...fields, ...capabilities, ...others],
  }
}
