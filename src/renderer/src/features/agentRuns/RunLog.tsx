/*
 * Turns a run's events into timed lines and keeps the end in view for a run that was still going
 * when the log was mounted. Lines are derived from `events` alone and memoised in two steps, the
 * list as a whole and then each line, so one new event does not redraw a long log.
 */
import { memo, useMemo, useRef, useState } from 'react'
import { useFollowEnd } from '@renderer/features/transcript'
import { timeWithSeconds } from '@renderer/kit/lib/dateAndTime'
import type { AgentRunEvent } from '@renderer/services/loomwell/agentRuns/events'
import type { AgentRun } from '@renderer/services/loomwell/agentRuns/runRecords'
import { AgentRunAnswer, type AnswerLinks } from './AgentRunAnswer'
import { isOver } from './agentRun'
import { type RunLogLine, runLogLines } from './runLogLines'

interface RunLogProps {
  run: AgentRun
  events: readonly AgentRunEvent[]
  links: AnswerLinks
}

/** Every step of a run that has words. */
export function RunLog({ run, events, links }: RunLogProps) {
  const scroller = useRef<HTMLDivElement>(null)
  const content = useRef<HTMLOListElement>(null)
  // Attached to no element, so its `current` stays null and there is nothing to scroll.
  const nowhere = useRef<HTMLElement>(null)
  // What is over is read from its beginning.
  const [isFollowed] = useState(!isOver(run))
  // Hooks cannot be called conditionally, so the ref is swapped instead. `isFollowed` is fixed at
  // mount: a run that ends while it is watched goes on being followed.
  useFollowEnd(isFollowed ? scroller : nowhere, content, 1)
  // New events rebuild the list, but each line is spread into separate props, so `memo` compares
  // the values and skips a line whose fields and `links` are unchanged.
  const lines = useMemo(() => runLogLines(events), [events])
  return (
    <section>
      <h4 id="agent-run-log">Activity and output</h4>
      {run.event_seq === 0 && <p className="agent-run-text">No safe activity recorded yet.</p>}
      <div
        ref={scroller}
        className="agent-run-log"
        role="log"
        aria-live="polite"
        aria-labelledby="agent-run-log"
        tabIndex={0}
      >
        <ol ref={content}>
          {lines.map((line) => (
            <LogLine key={line.id} {...line} links={links} />
          ))}
        </ol>
      </div>
    </section>
  )
}

/** Of a long log, only the lines that change are drawn. */
const LogLine = memo(function LogLine({
  kind,
  createdAt,
  text,
  links,
}: RunLogLine & { links: AnswerLinks }) {
  // Result and output text is drawn as an answer with links, other kinds as plain text. A kind
  // such as 'output_delta' is labelled "output delta".
  return (
    <li>
      <time dateTime={createdAt}>{timeWithSeconds.format(new Date(createdAt))}</time>
      <span>{kind.replaceAll('_', ' ')}</span>
      {kind === 'result' || kind === 'output_delta' ? (
        <AgentRunAnswer text={text} links={links} />
      ) : (
        <p>{text}</p>
      )}
    </li>
  )
})
