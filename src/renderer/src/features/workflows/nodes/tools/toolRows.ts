/*
 * Turns a step's tool policy and what the deployment offers into rows for a list of switches.
 * toolRows filters the built-in tools, builds a row for each that remains and appends the
 * connected tool servers. For a built-in tool, isSupported answers yes, no or unknown, and that
 * answer shapes both the description and the obstacle. Nothing here changes the policy, so the
 * rows have to be built again when either input changes.
 */
import type { JsonRecord } from '@shared/json/records'
import type { AgentCapabilityGroup } from '@renderer/services/loomwell/agents/agentRecords'
import { normalizeCapabilityId } from '@renderer/services/loomwell/agents/capabilities'
import type { ToolChoices } from '@renderer/services/loomwell/workflows/toolChoices'
import { connectorsOf, whyFull } from './capabilityPolicy'
import { canSendEmail, describeSending } from './sendingAccount'

/** What the deployment lets steps use, as far as it is known. */
export interface ToolOffer {
  status: 'loading' | 'failed' | 'known'
  choices: ToolChoices
  /** How the deployment words what agents can do; null while nobody knows. */
  groups: readonly AgentCapabilityGroup[] | null
}

export interface ToolRow {
  /** The capability, or the id of a connected tool server. */
  key: string
  isConnector: boolean
  label: string
  description: string
  isOn: boolean
  /** Why it can't be switched on. What is on can always be switched off. */
  obstacle?: string | false
}

interface Tool {
  key: string
  label: string
  /** What people read where the deployment says nothing. */
  text?: string
}

/**
 * Each key is both the field read from the policy and the id looked for among the capability
 * groups.
 */
const TOOLS: readonly Tool[] = [
  { key: 'google', label: 'Google', text: 'Read connected Google mail.' },
  { key: 'send_email', label: 'Send email' },
  { key: 'web_search', label: 'Web search', text: 'Search current public information.' },
  { key: 'microsoft', label: 'Microsoft' },
  {
    key: 'notifications',
    label: 'Notifications',
    text: 'Send notifications as the Workflow owner.',
  },
  {
    key: 'analysis',
    label: 'Analysis',
    text: 'Run code over files in a workspace this Run shares. Saved outputs go through Workflow approval.',
  },
  {
    key: 'history',
    label: 'Loomwell history',
    text: 'Search earlier Loomwell conversations.',
  },
  { key: 'pdf', label: 'PDF' },
]

const WHY_UNSUPPORTED: Readonly<Record<string, string>> = {
  google: 'Google mailbox access is unavailable on this Deployment.',
  web_search:
    'Requires Workflow web search support and a ready read-only Search Workspace App on this Deployment.',
}

const UNKNOWN = 'Nobody knows yet whether this deployment offers it.'

/** Null while nobody knows. */
function isSupported(
  key: string,
  group: AgentCapabilityGroup | undefined,
  { choices, groups, status }: ToolOffer,
): boolean | null {
  // Google depends on the capability groups and not on the tool choices, so it comes before the
  // check of the status. While the groups are unknown it counts as supported.
  if (key === 'google') return groups === null || group?.available === true
  if (key === 'pdf' || key === 'microsoft') return false
  if (status !== 'known') return null
  if (key === 'send_email') return canSendEmail(choices.email)
  if (key === 'web_search') return choices.webSearch
  if (key === 'analysis') return choices.analysis
  // Notifications and history end up here: they are supported exactly when the deployment reports
  // families.
  return choices.families !== null
}

function describeTool(
  { key, text = '' }: Tool,
  supported: boolean | null,
  { description }: Partial<AgentCapabilityGroup>,
): string {
  // Null passes too: a tool whose support is unknown keeps its normal description, and the doubt
  // appears in the obstacle alone.
  if (supported !== false) return description || text
  const reason = WHY_UNSUPPORTED[key] ?? 'Not supported by Workflows.'
  return key === 'web_search' || !description ? reason : `${reason} ${description}`
}

function toolRow(tool: Tool, policy: JsonRecord, offer: ToolOffer): ToolRow {
  const { key, label } = tool
  // Only the group's id is normalized, so the keys in TOOLS must already be in normalized form to
  // match.
  const group = offer.groups?.find(({ id }) => normalizeCapabilityId(id) === key)
  const supported = isSupported(key, group, offer)
  const isEmail = key === 'send_email'
  const sending = supported === null ? '' : describeSending(policy, offer.choices.email)
  const description = isEmail ? sending : describeTool(tool, supported, group ?? {})
  // The obstacle is UNKNOWN for null, false for a supported tool, and for a refused one the
  // description, which then contains the reason.
  return {
    key,
    isConnector: false,
    label: isEmail ? label : group?.label || label,
    description,
    isOn: Boolean(policy[key]),
    obstacle: supported === null ? UNKNOWN : !supported && description,
  }
}

/** What stands beside a tool server that was chosen once and is not among those on offer. */
function describeLost({ choices, status }: ToolOffer): string {
  if (status !== 'known') return 'Its connection status has not changed.'
  return choices.isSupported
    ? 'This connected MCP is no longer available.'
    : 'This Deployment does not support Workflow MCP access.'
}

function connectorRows(policy: JsonRecord, offer: ToolOffer): ToolRow[] {
  const { choices, status } = offer
  const chosen = connectorsOf(policy)
  const listed = choices.connectors.map(({ available, id, label, reason }) => {
    const description =
      reason || (available ? 'Connected MCP access.' : 'This connected MCP is unavailable.')
    return {
      key: id,
      isConnector: true,
      label,
      description,
      isOn: chosen.includes(id),
      obstacle: available ? whyFull(policy) : description,
    }
  })
  // A chosen id that is not on offer still gets a row, without an obstacle, or nobody could see it
  // and switch it off. With a and b chosen and only a offered, b follows as "Unavailable MCP · b"
  // once the status is known, and as "Saved MCP · b" before that.
  const lost = chosen
    .filter((id) => !choices.connectors.some((connector) => connector.id === id))
    .map((id) => ({
      key: id,
      isConnector: true,
      label: `${status === 'known' ? 'Unavailable' : 'Saved'} MCP · ${id}`,
      description: `Saved connector ID: ${id}. ${describeLost(offer)}`,
      isOn: true,
    }))
  return [...listed, ...lost]
}

/** Everything that has a switch of its own. */
export function toolRows(policy: JsonRecord, offer: ToolOffer): ToolRow[] {
  // Newer deployments tell the applications of an account apart.
  const hasFamilies = offer.status !== 'known' || offer.choices.families !== null
  // Until the choices are known, families are assumed and both Google and Microsoft stay hidden.
  // Without families, Microsoft appears only while the policy has it on, so that it can be
  // switched off; isSupported refuses it in any case.
  const isShown = ({ key }: Tool) => {
    if (key === 'google') return !hasFamilies
    return key !== 'microsoft' || (!hasFamilies && policy.microsoft === true)
  }
  return [
    ...TOOLS.filter(isShown).map((tool) => toolRow(tool, policy, offer)),
    ...connectorRows(policy, offer),
  ]
}

/** Those in use come first. */
export function inOrderOfUse(rows: readonly ToolRow[], isInUse: (key: string) => boolean) {
  // Servers in use rank 1, built-in tools in use 2 and the rest 3; labels decide within a rank.
  // toSorted leaves the rows passed in as they were.
  const rank = ({ isConnector, key }: ToolRow) => (isInUse(key) ? (isConnector ? 1 : 2) : 3)
  return rows.toSorted((a, b) => rank(a) - rank(b) || a.label.localeCompare(b.label))
}
