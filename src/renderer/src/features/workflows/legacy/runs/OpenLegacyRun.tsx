/*
 * Shows one run with its status, result and trace, and offers the commands it can take: stop,
 * continue or a review choice. useRunCommands holds the state of sending and is given its wording
 * from here; RunActions decides which buttons appear and passes clicks to its send. Stop depends
 * on the run alone, whereas continue and the choices also need the newest trace entry to match the
 * run. After an error on a stale or pending command, reading again refreshes the run first and
 * then settles the commands.
 */
import { useRef } from 'react'
import { isRecord } from '@shared/json/records'
import {
  CommandOutcome,
  type RunCommandWords,
  useRunCommands,
} from '@renderer/features/workflowRuns'
import { Button } from '@renderer/kit/controls/Button'
import { FormMessage } from '@renderer/kit/controls/FormMessage'
import type { OlderWorkflowApi } from '@renderer/services/loomwell/workflows/olderApi'
import type { WorkflowRun } from '@renderer/services/loomwell/workflows/runRecords'
import type { RunWithTrace } from './readRun'
import { traceLine } from './traceLine'

const STOPPABLE = ['queued', 'running', 'needs_attention']
/**
 * Compared with the reason in the newest trace entry, not with the run's status.
 */
const CONTINUABLE = ['lease_expired', 'iteration_guard', 'routing_correction_limit']
/**
 * The stop and continue words serve both as button labels and inside the message about a changed
 * run; the review words only in the message.
 */
const COMMANDS = {
  stop: 'Stop',
  continue: 'Continue',
  'review-choice': 'the review choice',
  retry: '',
}

function wordStop({ status, stop_requested_at }: WorkflowRun): string {
  if (status === 'failed')
    return 'Workflow Run failed. An in-flight action outcome may be uncertain.'
  // Both conditions are needed: a request with the status still "running" means the stop is under
  // way, while any other status apart from "failed" reads as stopped.
  return stop_requested_at && status === 'running'
    ? 'Workflow Run is stopping. An in-flight action may still finish.'
    : 'Workflow Run stopped.'
}

const WORDS: RunCommandWords = {
  done(action, run) {
    if (action === 'stop') return wordStop(run)
    return action === 'continue' ? 'Workflow Run continued.' : 'Workflow review choice submitted.'
  },
  changed: (action) =>
    `This Run changed before ${COMMANDS[action]} was accepted. Refresh the Run before trying again.`,
}

interface OpenLegacyRunProps extends RunWithTrace {
  api: OlderWorkflowApi
  refresh(): Promise<void>
}

/** What has happened in a run, and what its person can do about it. Show another run under another key. */
export function OpenLegacyRun({ api, run, trace, refresh }: OpenLegacyRunProps) {
  const page = useRef<HTMLElement>(null)
  const commands = useRunCommands({ api, run, page, refresh, words: WORDS })
  const { error, isBusy, isStale, pending } = commands

  // Settling waits for the refresh, so the commands are not settled while the old run is still on
  // show; a refresh that rejects skips it.
  async function readAgain() {
    await refresh()
    commands.settle()
  }
  return (
    <section ref={page} className="legacy-run" aria-label="Run trace">
      <header>
        <h4>Run trace · {run.status.replaceAll('_', ' ')}</h4>
        <RunActions run={run} trace={trace} commands={commands} />
      </header>
      <CommandOutcome text={commands.announcement} />
      {error && (
        <div className="legacy-error" role="alert">
          <FormMessage>{error}</FormMessage>
          {(isStale || pending) && (
            <Button
              aria-label="Refresh Workflow Run"
              waiting={isBusy}
              onClick={() => void readAgain()}
            >
              Refresh Run
            </Button>
          )}
        </div>
      )}
      <p className="legacy-note">
        Version {run.workflow_version_id} · current node {run.current_node_id || 'none'}
      </p>
      {run.final_result && <p className="legacy-result">{run.final_result}</p>}
      <ol>
        {trace.map((event) => {
          const [title, detail] = traceLine(event)
          return (
            <li key={event.id}>
              <b>
                #{event.seq} · {title}
              </b>
              <span>{detail}</span>
            </li>
          )
        })}
      </ol>
    </section>
  )
}

interface RunActionsProps extends RunWithTrace {
  commands: ReturnType<typeof useRunCommands>
}

function RunActions({ run, trace, commands }: RunActionsProps) {
  const { isBusy, obstacleTo, pending, send } = commands
  // An empty trace gives undefined, which matches no kind, so neither continue nor choices are
  // offered.
  const newest = trace.at(-1)
  /** Whether the run waits at this entry. A trace that lags behind the run says nothing of it. */
  const isAt = (status: string, kind: string) =>
    run.status === status &&
    newest?.seq === run.event_seq &&
    newest?.kind === kind &&
    newest.node_id === run.current_node_id
  const canStop = !run.stop_requested_at && STOPPABLE.includes(run.status)
  // With event_seq 12 and a trace that ends at 11, isAt is false and the button stays away until a
  // refresh brings entry 12. The reason comes from that same entry, so an earlier pause cannot
  // count.
  const canContinue =
    isAt('needs_attention', 'run_needs_attention') &&
    CONTINUABLE.includes(String(newest?.data?.reason))
  const offered = isAt('waiting_for_human', 'human_review_wait') ? newest?.data?.choices : null
  // The entry's data is untyped: anything but an array gives no choices, and members that are not
  // records are dropped.
  const choices = Array.isArray(offered) ? offered.filter(isRecord) : []
  const labelled = (action: 'stop' | 'continue') => {
    // While a stop is pending its label turns to "Retry Stop", read out as "Retry Stop Workflow
    // Run".
    const label = pending?.action === action ? `Retry ${COMMANDS[action]}` : COMMANDS[action]
    return { children: label, 'aria-label': `${label} Workflow Run` }
  }
  return (
    <>
      {canStop && (
        <Button
          variant="dangerOutline"
          waiting={isBusy}
          disabled={obstacleTo('stop')}
          onClick={() => send('stop')}
          {...labelled('stop')}
        />
      )}
      {canContinue && (
        <Button
          waiting={isBusy}
          disabled={obstacleTo('continue')}
          onClick={() => send('continue')}
          {...labelled('continue')}
        />
      )}
      {choices.length > 0 && (
        <div role="group" aria-label="Review choices">
          {choices.map(({ label, value }) => {
            const isRetry = pending?.choice === value
            return (
              <Button
                key={String(value)}
                aria-label={`${isRetry ? 'Retry review' : 'Review'} choice ${label}`}
                waiting={isBusy}
                disabled={obstacleTo('review-choice', String(value))}
                onClick={() => send('review-choice', { choice: String(value) })}
              >
                {isRetry && 'Retry: '}
                {String(label)}
              </Button>
            )
          })}
        </div>
      )}
    </>
  )
}
