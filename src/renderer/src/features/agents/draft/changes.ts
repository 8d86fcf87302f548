import { hasSameContent } from '@renderer/kit/lib/sameContent'
import type { DraftChange } from '@renderer/services/loomwell/agentBuilder/draftChanges'
import { capabilitiesChange, policyChange } from '@renderer/services/loomwell/agents/policyTexts'

/** One changed field of an agent, in words; null where there is nothing. */
export interface ShownChange {
  readonly field: string
  readonly before: string | null
  readonly after: string | null
}

type FieldName = DraftChange['field']
type AgentFields = Readonly<Partial<Record<FieldName, unknown>>>
/** A connector's name, or its id when nobody knows it. */
export type NameOf = (id: string) => string

export const FIELD_LABELS: Readonly<Record<FieldName, string>> = {
  name: 'Name',
  description: 'Description',
  instructions: 'Instructions',
  model_policy: 'Model',
  thinking_policy: 'Reasoning',
  capabilities: 'Capabilities',
  mcp_connector_ids: 'MCP connectors',
}

const FIELDS: readonly FieldName[] = [
  'name',
  'description',
  'instructions',
  'model_policy',
  'thinking_policy',
  'capabilities',
  'mcp_connector_ids',
]

function wordValue(field: FieldName, value: unknown, connectorName: NameOf): string | null {
  if (typeof value === 'string') return value || null
  if (Array.isArray(value)) return value.map((id) => connectorName(String(id))).join(', ') || null
  if (typeof value !== 'object' || value === null) return null
  return field === 'capabilities' ? capabilitiesChange(value) : policyChange(value)
}

/** What an agent of the deployment did to a draft. */
export const shownChanges = (
  changes: readonly DraftChange[],
  connectorName: NameOf,
): ShownChange[] =>
  changes.map(({ field, before, after }) => ({
    field: FIELD_LABELS[field],
    before: wordValue(field, before, connectorName),
    after: wordValue(field, after, connectorName),
  }))

/** In what a draft differs from the agent as it is committed, or a form from its draft. */
export const draftChanges = (
  agent: AgentFields,
  draft: AgentFields,
  connectorName: NameOf,
  fields = FIELDS,
): ShownChange[] =>
  fields
    .filter((field) => !hasSameContent(agent[field] || null, draft[field] || null))
    .map((field) => ({
      field: FIELD_LABELS[field],
      before: wordValue(field, agent[field], connectorName),
      after: wordValue(field, draft[field], connectorName),
    }))
