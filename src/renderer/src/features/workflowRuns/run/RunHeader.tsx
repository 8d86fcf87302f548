/*
 * Shows the head of a run page: its name, origin and duration, its state, and the buttons that act
 * on it. The props are passed whole to the two inner parts, one for the actions and one for the
 * state. Which buttons appear follows from the run and its view; whether they can be pressed
 * follows from the shared commands, which know of requests in flight or unconfirmed. A waiting
 * review appears as a link to its panel or as direct choices, depending on what the session
 * supports.
 */
import { Button } from '@renderer/kit/controls/Button'
import { SpokenChange } from '@renderer/kit/controls/SpokenLine'
import { dateAndTime } from '@renderer/kit/lib/dateAndTime'
import { plainWords } from '@renderer/kit/lib/plainWords'
import { Link, useNavigate } from '@renderer/kit/router/Router'
import { nodeTitle, RUN_LABEL, runSourceLabel } from '../runWording'
import { RunDuration } from '../RunDuration'
import { RunStatus } from '../RunStatus'
import { WorkflowBack } from '../WorkflowBack'
import { runPath } from '../workflowPaths'
import type { RunSnapshot } from './createRunLog'
import type { RunView } from './runView'
import type { RunCommands } from './useRunCommands'

interface RunHeaderProps {
  snapshot: RunSnapshot
  view: RunView
  commands: RunCommands
  back: string
  isConnected: boolean
  /** Whether reviewers can answer with words; null while nobody knows. */
  hasReviews: boolean | null
  selectedId: string | null
  onSelect(nodeId: string): void
  /**
   * Only reports the wish. The page decides whether a confirmation has to come first.
   */
  onRetry(): void
  onRefresh(): void
}

/** What runs, since when, how far it is, and what can be done about it. */
export function RunHeader(props: RunHeaderProps) {
  const { snapshot, view, back } = props
  const { graph, run } = snapshot
  // The time of the stop request alone is not enough: a run that is over may still carry it and
  // must show its final status.
  const isStopping = Boolean(run.stop_requested_at) && !view.isOver
  return (
    <header className="run-header">
      <div>
        <WorkflowBack to={back}>Flow Log</WorkflowBack>
        <h1>{graph.name}</h1>
        <RunActions {...props} />
      </div>
      <div>
        <p>
          {runSourceLabel(run.source_kind)} Run
          {run.accepted_at && ` · ${dateAndTime.format(new Date(run.accepted_at))}`}
          {` · Version ${run.version_number} · `}
          <RunDuration run={run} />
        </p>
        {/* Whoever has stopped it hears the rest as the outcome of that. */}
        <SpokenChange text={isStopping ? 'Stopping' : plainWords(run.status, RUN_LABEL)} />
        {isStopping ? (
          <span className="run-state">Stopping · an in-flight action may finish</span>
        ) : (
          <RunState {...props} />
        )}
      </div>
      <RetryNotes {...snapshot} />
    </header>
  )
}

/**
 * An action that does not apply is left out, while one that is held up for now stays visible with
 * its reason. Several can show together, such as Continue and Stop.
 */
function RunActions(props: RunHeaderProps) {
  const { snapshot, view, commands, isConnected, onRetry, onRefresh } = props
  const { run } = snapshot
  const { isBusy, obstacleTo, pending, send } = commands
  const navigate = useNavigate()
  // Once a retry exists, the button that opens it takes the place of the one that starts it.
  const canRetry = run.status === 'failed' && run.retry_allowed && !run.retry_run_id
  // If a stop was sent and nobody knows whether it arrived, its button reads "Retry Stop". The
  // other actions are then blocked through obstacleTo, so that only the same request can go out
  // again.
  const named = (action: string, label: string) =>
    pending?.action === action ? `Retry ${label}` : label
  // For a retry, an obstacle from the commands comes first; where there is none, the connection is
  // checked, and false leaves the button enabled. The empty fallback for retry_run_id only
  // satisfies the type, as that button is drawn only when the id is there.
  return (
    <>
      {!view.isOver && (
        <Button variant="ghost" aria-label="Refresh execution" waiting={isBusy} onClick={onRefresh}>
          Refresh
        </Button>
      )}
      {canRetry && (
        <Button
          variant="primary"
          waiting={isBusy}
          disabled={
            obstacleTo('retry') ??
            (!isConnected && 'The connection is lost. Wait until it is back.')
          }
          onClick={onRetry}
        >
          {isBusy ? 'Retrying…' : 'Retry From Failed'}
        </Button>
      )}
      {run.retry_run_id && (
        <Button
          onClick={() =>
            navigate(runPath({ workflow_id: run.workflow_id, id: run.retry_run_id ?? '' }))
          }
        >
          Open retry
        </Button>
      )}
      {view.canContinue && (
        <Button
          variant="primary"
          waiting={isBusy}
          disabled={obstacleTo('continue')}
          onClick={() => send('continue')}
        >
          {named('continue', 'Continue')}
        </Button>
      )}
      {view.canStop && (
        <Button
          variant="dangerOutline"
          waiting={isBusy}
          disabled={obstacleTo('stop')}
          onClick={() => send('stop')}
        >
          {named('stop', 'Stop')}
        </Button>
      )}
    </>
  )
}

/** How far the run is, or what it waits for. */
function RunState(props: RunHeaderProps) {
  const { snapshot, view, commands, hasReviews, selectedId, onSelect } = props
  const { run } = snapshot
  const { current_node_id: current } = run
  const { isBusy, obstacleTo, pending, send } = commands
  const { choices } = view
  // While it is unknown whether reviews are supported, only the status is shown. Otherwise the
  // direct choices could appear for a moment and then be replaced.
  if (choices.length === 0 || !current || hasReviews === null) return <RunStatus run={run} />
  if (hasReviews) {
    // The review panel is open beside the page already, so a button leading to it would do nothing
    // new.
    if (selectedId === current) return <RunStatus run={run} />
    return (
      <Button variant="primary" onClick={() => onSelect(current)}>
        Open review &amp; respond
      </Button>
    )
  }
  // Without the panel, each choice is sent straight from here. If "approve" is unconfirmed, its
  // button offers a retry of it, and obstacleTo gives the others a reason to wait, because their
  // value differs from the pending one.
  return (
    <div className="run-choices" role="group" aria-label="Review choices">
      {choices.map(({ label, value }) => (
        <Button
          key={value}
          waiting={isBusy}
          disabled={obstacleTo('review-choice', value)}
          onClick={() => send('review-choice', { choice: value })}
        >
          {pending?.choice === value ? `Retry: ${label}` : label}
        </Button>
      ))}
    </div>
  )
}

/** Which run came before this one, and why there will be none after it. */
function RetryNotes({ graph, run }: RunSnapshot) {
  const { retry_of_run_id: original, retry_unavailable_reason: reason } = run
  // The reason counts only for a failed run; in any other state it is ignored, even if the record
  // has one.
  const hasReason = run.status === 'failed' && reason
  if (!original && !hasReason) return null
  return (
    <div className="run-notes">
      {hasReason && <p>{reason}</p>}
      {original && (
        <p>
          Retry from {nodeTitle(graph, run.retry_from_node_id)}. Earlier steps are not rerun.{' '}
          <Link to={runPath({ workflow_id: run.workflow_id, id: original })}>
            View original run
          </Link>
        </p>
      )}
    </div>
  )
}
