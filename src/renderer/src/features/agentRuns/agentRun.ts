import type { AgentRunEvent } from '@renderer/services/loomwell/agentRuns/events'
import {
  type AgentRun,
  type AgentRunStatusSummary,
  isTerminalRunStatus,
} from '@renderer/services/loomwell/agentRuns/runRecords'

export const isOver = ({ status }: Pick<AgentRun, 'status'>): boolean => isTerminalRunStatus(status)

/** Only an agent whose turn still runs listens. */
export const canSteer = ({ status, parent_active }: AgentRun): boolean =>
  status === 'running' && parent_active

/** What a run is called and which agent it is; once where that is the same. */
export const runNames = ({ alias, agent_name }: AgentRun): readonly string[] => [
  ...new Set([alias, agent_name]),
]

export const runName = (run: AgentRun): string =>
  runNames(run).join(' · ') + (run.agent_deleted ? ' (deleted)' : '')

/** Whether a record says less than the one that is known. */
export function isOlder(run: AgentRun, known: AgentRun): boolean {
  if (run.event_seq !== known.event_seq) return run.event_seq < known.event_seq
  return Date.parse(run.updated_at) < Date.parse(known.updated_at)
}

const compare = (a: string | number, b: string | number) => (a < b ? -1 : a > b ? 1 : 0)

/** In the order in which a chat sent them out. */
export const byLaunch = (a: AgentRun, b: AgentRun): number =>
  compare(a.launch_order, b.launch_order) || compare(a.created_at, b.created_at)

export const newestFirst = (a: AgentRun, b: AgentRun): number => compare(b.updated_at, a.updated_at)

/** What an event tells of its run. */
export function withEvent(run: AgentRun, event: AgentRunEvent): AgentRun {
  const isNews = event.event_seq >= run.event_seq
  const result = event.kind === 'result' ? event.data.final_response : null
  const isMissingResult = result !== null && run.delegated_result === null
  if (!isMissingResult && !(isNews && (event.kind === 'status' || result !== null))) return run
  return {
    ...run,
    ...(isNews && {
      event_seq: event.event_seq,
      updated_at: event.created_at,
      ...(event.kind === 'status' && { status: event.data.status }),
    }),
    delegated_result: result ?? run.delegated_result,
  }
}

/** What the status feed of a chat tells of a run. */
export function withSummary(
  run: AgentRun,
  { event_high_water, ...summary }: AgentRunStatusSummary,
): AgentRun {
  const told = { ...run, ...summary, event_seq: event_high_water }
  return isOlder(told, run) ? run : told
}
