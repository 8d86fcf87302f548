import { classNames } from '@renderer/kit/controls/classNames'
import './identityColors.css'
import './outputs.css'
import { identity, identityColor, isQuiet, type PillRun, statusLabel } from './runIdentity'

interface SubagentLaunchPillsProps {
  runs: readonly PillRun[]
  /** Everybody who may be called the same. */
  collisionRuns?: readonly PillRun[]
  onOpenRun: (runId: string) => void
}

/** The sub-agents that a turn has sent out; each leads to its work. */
export function SubagentLaunchPills({
  runs,
  collisionRuns = runs,
  onOpenRun,
}: SubagentLaunchPillsProps) {
  if (runs.length === 0) return null
  return (
    <ul className="subagent-pills" aria-label="Launched Sub-agents">
      {runs
        .toSorted((a, b) => a.launch_order - b.launch_order)
        .map((run) => (
          <li key={run.id}>
            <SubagentPill run={run} name={identity(run, collisionRuns)} onOpenRun={onOpenRun} />
          </li>
        ))}
    </ul>
  )
}

interface SubagentPillProps extends Pick<SubagentLaunchPillsProps, 'onOpenRun'> {
  run: PillRun
  name: string
}

function SubagentPill({ run, name, onOpenRun }: SubagentPillProps) {
  const color = identityColor(run)
  const status = statusLabel(run)
  const saysStatus = run.status !== 'succeeded' && run.working_list_cleared_at === null
  return (
    <button
      type="button"
      className={classNames('subagent-pill', isQuiet(run) && 'subagent-pill--quiet')}
      data-run-id={run.id}
      data-identity-color={color}
      data-identity-palette={color === 'unresolved' ? 'unresolved' : '1'}
      data-status={run.status}
      aria-label={`Open ${name} Agent Run, ${status}`}
      onClick={() => onOpenRun(run.id)}
    >
      <i aria-hidden="true" />
      <b>{name}</b>
      {saysStatus && <span>{status}</span>}
    </button>
  )
}
