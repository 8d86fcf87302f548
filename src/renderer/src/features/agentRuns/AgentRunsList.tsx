/*
 * Draws runs as buttons in the order given and reports the id of the pressed one, while filtering,
 * sorting and the selection itself stay with the caller.
 */
import type { AgentRun } from '@renderer/services/loomwell/agentRuns/runRecords'
import './AgentRunsList.css'
import { runNames } from './agentRun'
import { RunStatus } from './RunStatus'
import { runTask } from './runText'

interface AgentRunsListProps {
  label: string
  runs: readonly AgentRun[]
  selectedRunId: string | null
  emptyMessage: string
  onSelect(runId: string): void
}

export function AgentRunsList({
  label,
  runs,
  selectedRunId,
  emptyMessage,
  onSelect,
}: AgentRunsListProps) {
  // `aria-current` falls back to undefined so that the attribute is left out. React would write
  // false as "false", and the selector `.agent-run[aria-current]` in ChatRunsPanel would then
  // match buttons that are not selected.
  return (
    <section className="agent-runs-list" aria-label={label}>
      {runs.length === 0 && <p className="agent-runs-empty">{emptyMessage}</p>}
      {runs.map((run) => (
        <button
          key={run.id}
          type="button"
          className="agent-run"
          data-run-id={run.id}
          aria-current={run.id === selectedRunId || undefined}
          onClick={() => onSelect(run.id)}
        >
          <span className="agent-run-name">
            <RunNames run={run} />
          </span>
          <RunStatus status={run.status} isCleared={run.working_list_cleared_at !== null} />
          <span className="agent-run-task">{runTask(run.task)}</span>
        </button>
      ))}
    </section>
  )
}

function RunNames({ run }: { run: AgentRun }) {
  // An alias equal to the agent's name comes back once, so `name` is undefined and React draws
  // nothing after the bold alias.
  const [alias, name] = runNames(run)
  return (
    <>
      <b>{alias}</b> {name}
    </>
  )
}
