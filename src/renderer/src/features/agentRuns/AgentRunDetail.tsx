/*
 * Draws one run in full and offers what its state allows: clearing once it is over, stopping
 * before that, and either a pending approval or a steering form. The run, its events, the approval
 * and `busy` come in as props, while actions go out through `runs` and the steering hook, so a
 * change shows up here when new props arrive. `Facts`, `time` and `scope` turn record values into
 * labelled text. A run whose agent was deleted loses its context section and gets another task
 * heading and a UUID line.
 */
import { type FormEvent, type ReactNode, useRef } from 'react'
import { Button } from '@renderer/kit/controls/Button'
import { recoverFocus } from '@renderer/kit/controls/recoverFocus'
import { TextArea } from '@renderer/kit/controls/TextField'
import { dateAndTime } from '@renderer/kit/lib/dateAndTime'
import type { AgentRun, AgentRunScope } from '@renderer/services/loomwell/agentRuns/runRecords'
import type { AnswerLinks } from './AgentRunAnswer'
import './AgentRunDetail.css'
import type { AgentRuns, AgentRunsState } from './agentRunsState'
import { RunApproval } from './RunApproval'
import { RunLog } from './RunLog'
import { RunOutcome } from './RunOutcome'
import { canSteer, isOver, runName } from './agentRun'
import { RunStatus } from './RunStatus'
import { runTask } from './runText'
import { type Steering, useSteering } from './useSteering'

/**
 * `busy` names the action under way; 'clear', 'stop' and 'steer' are compared here to pick the
 * button that shows loading. A value other than null makes the buttons wait, so a second action is
 * not started on top of the first.
 */
interface AgentRunDetailProps extends Pick<AgentRunsState, 'events' | 'approval' | 'busy'> {
  run: AgentRun
  runs: AgentRuns
  links: AnswerLinks
}

/** Everything that the owner of a run may know of it, and what they can do about it. */
export function AgentRunDetail({ run, runs, events, approval, busy, links }: AgentRunDetailProps) {
  // Kept while its field is away: an approval may take the place, or another run that takes no steering.
  const steering = useSteering('agent-runs', run, runs, events)
  // Takes focus from script but not from the Tab key, through tabIndex -1. It is where focus goes
  // after clearing, and RunApproval gets it as `resumeAt` for when a decided card disappears.
  const detail = useRef<HTMLDivElement>(null)

  // Focus moves only if `runs.clear` reports success. From then on `working_list_cleared_at`
  // disables the very button that was pressed, so focus goes to the whole detail; after a refusal
  // the button stays usable and keeps it.
  async function clear() {
    if (await runs.clear(run.id)) recoverFocus(detail.current, detail.current)
  }
  // Order matters to the steering form: `canSteer` needs a running run with an active parent, and
  // a waiting approval hides the form even then. RunLog is keyed by run id because it settles at
  // mount whether to follow its end, and that choice must be made anew for another run.
  return (
    <div ref={detail} className="agent-run-detail" tabIndex={-1}>
      <header>
        <div>
          <span>Agent Run</span>
          <h3>{runName(run)}</h3>
          {run.agent_deleted && <p>Agent UUID: {run.agent_definition_id ?? 'Unavailable'}</p>}
        </div>
        <RunStatus status={run.status} isAnnounced />
        {isOver(run) ? (
          <Button
            variant="ghost"
            loading={busy === 'clear'}
            disabled={
              run.working_list_cleared_at !== null && 'It is no longer in the working list.'
            }
            waiting={busy !== null}
            onClick={() => void clear()}
          >
            Clear from working list
          </Button>
        ) : (
          <Button
            variant="dangerOutline"
            loading={busy === 'stop'}
            waiting={busy !== null}
            onClick={() => void runs.stop(run.id)}
          >
            Stop
          </Button>
        )}
      </header>
      <Facts
        facts={{
          Started: time(run.created_at),
          Updated: time(run.updated_at),
          Completed: time(run.completed_at),
          Generation: run.parent_generation,
          'Launch order': run.launch_order,
          'Identity color': run.identity_color_key,
        }}
      >
        <dt>Chat</dt>
        <dd className="agent-run-chat">{run.conversation_id}</dd>
      </Facts>
      <section>
        <h4>{run.agent_deleted ? 'Delegated task' : 'Instructions and delegated task'}</h4>
        <p className="agent-run-text">{runTask(run.task)}</p>
      </section>
      {!run.agent_deleted && (
        <section>
          <h4>Context and scope</h4>
          <Facts
            facts={{
              Requested: scope(run.requested_scope),
              Model: `${run.model.provider} / ${run.model.model}`,
              Effective: scope(run.effective_scope),
              Reasoning: run.thinking.level,
            }}
          />
        </section>
      )}
      <RunApproval
        approval={approval}
        runs={runs}
        conversationId={run.conversation_id}
        resumeAt={detail}
      />
      {canSteer(run) && !approval && <SteerForm steering={steering} busy={busy} />}
      <RunOutcome run={run} links={links} />
      <RunLog key={run.id} run={run} events={events} links={links} />
    </div>
  )
}

/**
 * A null, as `completed_at` has before the end, gives '—'; passed to `new Date` it would come out
 * as the start of 1970.
 */
const time = (value: string | null) => (value ? dateAndTime.format(new Date(value)) : '—')

/**
 * Access 'read_write' with the ids 'a' and 'b' reads "Read and write · a, b". An empty list joins
 * to an empty string, which is falsy and so becomes 'No Spaces'.
 */
const scope = ({ access, space_ids }: AgentRunScope) =>
  `${access === 'read_write' ? 'Read and write' : 'Read only'} · ${space_ids.join(', ') || 'No Spaces'}`

interface FactsProps {
  facts: Readonly<Record<string, string | number>>
  children?: ReactNode
}

/**
 * Terms double as React keys, which works because an object cannot hold the same key twice. Rows
 * keep the order in which the caller wrote them, and `children` must be dt and dd elements, since
 * they land inside the same dl.
 */
const Facts = ({ facts, children }: FactsProps) => (
  <dl className="agent-run-facts">
    {Object.entries(facts).map(([term, value]) => (
      <div key={term}>
        <dt>{term}</dt>
        <dd>{value}</dd>
      </div>
    ))}
    {children && <div className="agent-run-fact--wide">{children}</div>}
  </dl>
)

interface SteerFormProps extends Pick<AgentRunDetailProps, 'busy'> {
  steering: Steering
}

/**
 * Holds no text of its own: `steering` lives in the parent, so this form can unmount for an
 * approval without losing a word. Text of spaces alone trims to nothing and disables the button.
 */
function SteerForm({ steering, busy }: SteerFormProps) {
  const field = useRef<HTMLTextAreaElement>(null)

  async function send(event: FormEvent<HTMLFormElement>) {
    // Read before the await, because React resets `currentTarget` once the handler has returned,
    // and the form is still needed afterwards to recover focus.
    const { currentTarget: form } = event
    event.preventDefault()
    if (await steering.send()) recoverFocus(field.current, form)
  }

  return (
    <section>
      <h4>Steer this run</h4>
      <form className="agent-run-steer" onSubmit={(event) => void send(event)}>
        <TextArea
          ref={field}
          label="Bounded steering message"
          hideLabel
          placeholder="Send bounded guidance…"
          maxLength={4000}
          value={steering.text}
          onChange={(event) => steering.write(event.target.value)}
        />
        <Button
          type="submit"
          loading={busy === 'steer'}
          disabled={!steering.text.trim() && 'Write a message first.'}
          waiting={busy !== null}
        >
          Send steering
        </Button>
      </form>
    </section>
  )
}
