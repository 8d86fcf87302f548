/*
 * Lays out a run as a conversation: the task as the user's message, then the work built from the
 * events, then the answer or a line of state. Below it stands either the approval or the steering
 * field. Text for steering is held at the top by `useSteering` and passed down, so it does not
 * depend on the field being mounted. The result and the work are derived together, because the
 * final answer can appear in both.
 */
import { Check, CircleStop } from 'lucide-react'
import { type FormEvent, useMemo, useRef } from 'react'
import { useFollowEnd, UserMessage, WorkRounds } from '@renderer/features/transcript'
import { Spinner } from '@renderer/kit/controls/Spinner'
import { TextField } from '@renderer/kit/controls/TextField'
import type { AgentRun } from '@renderer/services/loomwell/agentRuns/runRecords'
import { AgentRunAnswer, type AnswerLinks } from './AgentRunAnswer'
import type { AgentRuns, AgentRunsState } from './agentRunsState'
import './ChatRunThread.css'
import { RunApproval } from './RunApproval'
import { canSteer, isOver } from './agentRun'
import { runTask, runText } from './runText'
import { lifecycleOfRun, subagentWork } from './subagentWork'
import { type Steering, useSteering } from './useSteering'

interface ChatRunThreadProps extends Pick<AgentRunsState, 'events' | 'approval' | 'busy'> {
  run: AgentRun
  runs: AgentRuns
  links: AnswerLinks
}

/** A sub-agent's run as a short chat: its task, its work, its answer, and a field to tell it more. */
export function ChatRunThread({ run, runs, events, approval, busy, links }: ChatRunThreadProps) {
  // Carries the run's id, where AgentRunDetail passes one fixed name for whichever run it shows.
  // It is called here and not in `SteerField`, which unmounts while an approval waits.
  const steering = useSteering(`agent-run:${run.id}`, run, runs, events)
  // Besides being followed to its end, this element receives the focus after a decision; tabIndex
  // 0 also lets the keyboard reach and scroll it.
  const scroller = useRef<HTMLDivElement>(null)
  const content = useRef<HTMLDivElement>(null)
  useFollowEnd(scroller, content, 1)
  // Left undefined for a run that has not succeeded, even if it carries a result, so `ThreadState`
  // is shown in place of an answer.
  const result = run.status === 'succeeded' ? runText(run.delegated_result) : undefined
  const work = useMemo(() => {
    // With a result, the last 'assistant_text' is dropped and earlier ones stay: of reasoning,
    // text A and text B, only B goes. Without a result nothing is searched for, `answer` is
    // undefined and the filter keeps each item.
    const items = subagentWork(events)
    // The result says it again.
    const answer = result ? items.findLast(({ kind }) => kind === 'assistant_text') : undefined
    return items.filter((item) => item !== answer)
  }, [events, result])
  return (
    <>
      <div
        ref={scroller}
        className="agent-run-thread"
        role="group"
        aria-label="Sub-agent thread"
        tabIndex={0}
      >
        <div ref={content}>
          <UserMessage text={runTask(run.task)} canEdit={false} showActions={false} />
          {work.length > 0 && (
            <section aria-label="Sub-agent execution">
              <WorkRounds
                items={work}
                lifecycle={lifecycleOfRun(run.status)}
                showReasoning
                markdown={links}
              />
            </section>
          )}
          {result ? (
            <AgentRunAnswer text={result} links={links} renderChatBlocks />
          ) : (
            <ThreadState run={run} />
          )}
        </div>
      </div>
      <div className="agent-run-foot">
        <RunApproval
          approval={approval}
          runs={runs}
          conversationId={run.conversation_id}
          resumeAt={scroller}
        />
        {!approval && run.status !== 'waiting_for_approval' && (
          <SteerField run={run} isBusy={busy !== null} steering={steering} />
        )}
      </div>
    </>
  )
}

function ThreadState({ run }: { run: AgentRun }) {
  const [icon, label] = stateOf(run)
  return (
    <p className="agent-run-state" role="status">
      {icon}
      {label}
    </p>
  )
}

/**
 * Order decides the label. 'succeeded' is picked out before `isOver`, which leaves 'Stopped' for
 * the other endings. What remains is still going on and gets the spinner: 'queued' reads 'Queued',
 * 'waiting_for_approval' reads 'Waiting for your approval', and 'running' reads 'Working'.
 */
function stateOf(run: AgentRun) {
  if (run.status === 'succeeded') return [<Check key="icon" aria-hidden="true" />, 'Completed']
  if (isOver(run)) return [<CircleStop key="icon" aria-hidden="true" />, 'Stopped']
  const isWaiting = run.status === 'waiting_for_approval'
  const working = isWaiting ? 'Waiting for your approval' : 'Working'
  return [<Spinner key="icon" />, run.status === 'queued' ? 'Queued' : working]
}

interface SteerFieldProps {
  run: AgentRun
  isBusy: boolean
  steering: Steering
}

function SteerField({ run, isBusy, steering }: SteerFieldProps) {
  // Needs an active parent turn as well as a 'running' status. When it is false the field turns
  // read-only, and it is disabled too only if no text is left to copy.
  const isListening = canSteer(run)
  const hint = isListening ? `Steer ${run.alias}…` : `${run.alias} is no longer running`

  function send(event: FormEvent) {
    // Comes before the check, since an unhandled submit would make the browser load the page anew.
    // The check itself is needed because Enter submits a form from a read-only field too.
    event.preventDefault()
    if (isListening && !isBusy) void steering.send()
  }

  return (
    <form aria-label="Steer sub-agent" onSubmit={send}>
      <TextField
        className="steer-field"
        label="Steer sub-agent"
        hideLabel
        maxLength={4000}
        placeholder={hint}
        title={isListening ? undefined : hint}
        value={steering.text}
        // What was typed too late can still be copied.
        disabled={!isListening && !steering.text}
        readOnly={!isListening || isBusy}
        onChange={(event) => steering.write(event.target.value)}
      />
    </form>
  )
}
