import {
  isTerminalRunStatus,
  type AgentRun,
} from '@renderer/services/loomwell/agentRuns/runRecords'

/** What tells one sub-agent of a conversation from another. */
export type PillRun = Pick<
  AgentRun,
  | 'id'
  | 'parent_turn_id'
  | 'launch_order'
  | 'alias'
  | 'agent_name'
  | 'agent_selector'
  | 'status'
  | 'working_list_cleared_at'
  | 'identity_color_key'
  | 'identity_palette_version'
>

const PALETTE_VERSION = 1
const IDENTITY_COLORS: ReadonlySet<string> = new Set([
  'slate',
  'coral',
  'amber',
  'gold',
  'olive',
  'lime',
  'leaf',
  'green',
  'emerald',
  'teal',
  'cyan',
  'sky',
  'blue',
  'indigo',
  'violet',
  'purple',
  'plum',
  'magenta',
  'pink',
  'rose',
])

export const identityColor = ({
  identity_color_key: key,
  identity_palette_version: version,
}: PillRun): string =>
  version === PALETTE_VERSION && IDENTITY_COLORS.has(key) ? key : 'unresolved'

export function statusLabel({ status }: PillRun): string {
  if (status === 'waiting_for_approval') return 'Needs approval'
  return status.replaceAll('_', ' ').replace(/\b\w/g, (letter) => letter.toUpperCase())
}

/** People read letters of other widths and cases as the same name. */
const aliasKey = (alias: string): string => alias.normalize('NFKC').toLowerCase()

/** What a run is called, with a number where others of the conversation are called the same. */
export function identity(run: PillRun, others: readonly PillRun[]): string {
  const { alias, agent_name, agent_selector } = run
  const name = agent_name || agent_selector
  const isSameName = aliasKey(alias) === aliasKey(name)
  return [alias && alias + runNumber(run, others), !(alias && isSameName) && name]
    .filter(Boolean)
    .join(' · ')
}

function runNumber(run: PillRun, others: readonly PillRun[]): string {
  const key = aliasKey(run.alias)
  const alike = others.filter(({ alias }) => alias && aliasKey(alias) === key)
  if (alike.length <= 1) return ''
  const orders = new Set(alike.map(({ launch_order }) => launch_order))
  if (orders.size === alike.length) return ` · Run ${run.launch_order}`
  const place = alike
    .toSorted((a, b) => a.launch_order - b.launch_order || (a.id < b.id ? -1 : 1))
    .findIndex(({ id }) => id === run.id)
  return ` · Run ${place + 1}`
}

export const isQuiet = ({ status, working_list_cleared_at }: PillRun): boolean =>
  isTerminalRunStatus(status) || working_list_cleared_at !== null
