/*
 * Shows the attempts of one agent step in a side panel and keeps them current while the run is
 * live. useResource polls loadNewest of a source made by createNodeThread, and useOlderAttempts
 * fetches earlier pages from that same source and hands the merged thread to replace. Since the
 * source remembers what it has read, a later poll adds to the older attempts and does not drop
 * them. Before older attempts are loaded, useKeptPlace notes where the first one stands, so that
 * the view can be scrolled back to it after they are inserted.
 */
import { RefreshCw } from 'lucide-react'
import { memo, type RefObject, useEffect, useLayoutEffect, useMemo, useRef, useState } from 'react'
import { workflowNodeTitle } from '@renderer/features/workflowGraph'
import { ReadFailure } from '@renderer/kit/controls/ReadFailure'
import { Button } from '@renderer/kit/controls/Button'
import { PanelHeader } from '@renderer/kit/controls/PanelHeader'
import { PanelTool } from '@renderer/kit/controls/PanelTool'
import { Spinner } from '@renderer/kit/controls/Spinner'
import { timeWithSeconds } from '@renderer/kit/lib/dateAndTime'
import { formatLoomwellError } from '@renderer/services/loomwell/transport'
import type { AgentNode } from '@renderer/services/loomwell/workflows/graph'
import type {
  WorkflowNodeAttempt,
  WorkflowRun,
  WorkflowRunEvent,
} from '@renderer/services/loomwell/workflows/runRecords'
import type { WorkflowWorkspaceApi } from '@renderer/services/loomwell/workflows/workspaceApi'
import { useResource } from '@renderer/services/reading/useResource'
import { AttemptWork } from '../AttemptWork'
import { InputTree } from '../input/InputTree'
import { isRunOver, runEventLabel, runIsLive, runSourceLabel } from '../runWording'
import { WorkflowMessage } from '../WorkflowMessage'
import { createNodeThread } from './createNodeThread'
import './NodeThread.css'
import { whyNoAttempts } from './whyNoAttempts'

/**
 * The note at the foot of the panel says "every 2 seconds" in fixed words, so both have to change
 * together.
 */
const POLL_MS = 2000

interface NodeThreadProps {
  api: WorkflowWorkspaceApi
  run: WorkflowRun
  node: AgentNode
  /** The log of the run. */
  events: readonly WorkflowRunEvent[]
  /** What is known of the run is its newest state. */
  isConnected: boolean
  onClose(): void
}

/** What an agent was given, did and answered at its step, try by try. Show another step under another key. */
export function NodeThread({ api, run, node, events, isConnected, onClose }: NodeThreadProps) {
  const title = workflowNodeTitle(node)
  const isLive = runIsLive(run)
  // The source holds the merged thread in its closure. Making it anew on each render would forget
  // the earlier attempts, so it changes only with the api, the run or the step.
  const source = useMemo(() => createNodeThread(api, run.id, node.id), [api, run.id, node.id])
  // The revision changes with each new event number or status of the run, for example from "7
  // running" to "8 succeeded". A run that is no longer live is not polled.
  const {
    data: thread,
    error,
    loading,
    refresh,
    replace,
  } = useResource(source.loadNewest, {
    key: node.id,
    revision: `${run.event_seq} ${run.status}`,
    pollMs: isLive ? POLL_MS : null,
  })
  const older = useOlderAttempts(source, replace)
  const activity = useMemo(
    () => events.filter(({ node_id }) => node_id === node.id),
    [events, node.id],
  )
  // All three are needed before the panel claims to be live: a running attempt is otherwise
  // described as last recorded, without a spinner.
  const isUpdating = isConnected && isLive && !error
  // Before the first read this is empty as well, so the note on why there are no attempts also
  // checks that thread is set.
  const attempts = thread?.attempts ?? []
  const body = useRef<HTMLDivElement>(null)
  const hasAttempts = attempts.length > 0
  // The newest attempt is what people come for.
  useEffect(() => {
    // Depends on hasAttempts alone, so it scrolls when the first attempts arrive and not when a
    // poll or an older page adds more, which would pull readers away from their place. A single
    // attempt needs no scrolling.
    const all = body.current?.querySelectorAll('.attempt') ?? []
    if (hasAttempts && all.length > 1) all[all.length - 1]?.scrollIntoView()
  }, [hasAttempts])

  // The number of the first attempt is the signal that something was inserted above: it goes from
  // 14 to 4 when ten older ones arrive.
  const keepPlace = useKeptPlace(body, attempts[0]?.attempt_number)
  // The place has to be measured before the load starts, while the present first attempt is still
  // on top.
  function loadOlder() {
    keepPlace()
    older.load()
  }

  return (
    <section className="run-side" aria-label={`${title} execution thread`}>
      <PanelHeader
        title={title}
        titleTooltip={title}
        subtitle={`${runSourceLabel(run.source_kind)} Run · Version ${run.version_number}`}
        close={{ label: 'Close node thread', onClick: onClose }}
      >
        {!isRunOver(run) && (
          <PanelTool label="Refresh node thread" onClick={() => void refresh()}>
            <RefreshCw />
          </PanelTool>
        )}
      </PanelHeader>
      <div ref={body} className="run-side-body">
        {loading && <p className="workflow-note">Loading execution thread…</p>}
        {error && (
          <ReadFailure
            text={withoutLabel(error)}
            retry="Retry thread"
            onRetry={() => void refresh()}
          />
        )}
        {(!isConnected || error) && hasAttempts && (
          <p className="workflow-note">Updates disconnected · showing last recorded messages</p>
        )}
        {thread?.olderBefore && (
          <Button className="thread-older" waiting={older.isLoading} onClick={loadOlder}>
            {older.isLoading ? 'Loading earlier attempts…' : 'Load earlier attempts'}
          </Button>
        )}
        {older.error && (
          <p className="run-side-error" role="alert">
            {older.error} Try loading earlier attempts again.
          </p>
        )}
        {thread && !hasAttempts && (
          <p className="workflow-note">{whyNoAttempts(run, node.id, activity)}</p>
        )}
        {attempts.map((attempt) => (
          <Attempt
            key={attempt.id ?? attempt.attempt_number}
            attempt={attempt}
            isUpdating={isUpdating}
          />
        ))}
        {api.protocol === 3 && run.source_kind === 'webhook' && <InputTree api={api} run={run} />}
        {activity.length > 0 && <NodeActivity events={activity} />}
        {isUpdating && <p className="workflow-note">Live · recorded updates every 2 seconds</p>}
      </div>
    </section>
  )
}

/** What people see stays in its place when older attempts come above it. */
function useKeptPlace(body: RefObject<HTMLElement | null>, firstAttempt: unknown) {
  // The header element itself is kept, not its index. Attempts are keyed by their id, so React
  // moves the same element down when others are inserted before it.
  const kept = useRef<{ header: HTMLElement; top: number } | null>(null)
  // A layout effect runs before the browser paints, so the jump is not seen. If the header stood
  // at 40 and now stands at 940, the body is scrolled by 900. The offset does not depend on
  // scrolling, so what people scroll while the load is under way is preserved.
  useLayoutEffect(() => {
    if (!kept.current) return
    const { header, top } = kept.current
    // Used once; otherwise a later change of the first attempt would scroll by an outdated
    // distance.
    kept.current = null
    body.current?.scrollBy({ top: header.offsetTop - top, behavior: 'instant' })
  }, [body, firstAttempt])
  // Without an attempt on screen there is nothing to hold on to, and no place is kept.
  return () => {
    const header = body.current?.querySelector<HTMLElement>('.attempt > header')
    if (header) kept.current = { header, top: header.offsetTop }
  }
}

/**
 * Only a label at the very start is cut: "Server Error: Not found" becomes "Not found".
 */
const withoutLabel = (failure: unknown) =>
  formatLoomwellError(failure).replace(/^Server Error:\s*/, '')

type Thread = ReturnType<typeof createNodeThread>

/**
 * Loads earlier attempts on request, with a waiting state and an error text apart from those of
 * the polled read. A failure therefore leaves the shown thread as it is.
 */
function useOlderAttempts(
  source: Thread,
  replace: (thread: NonNullable<Awaited<ReturnType<Thread['loadOlder']>>>) => void,
) {
  const [isLoading, setIsLoading] = useState(false)
  const [error, setError] = useState('')
  const life = useRef(new AbortController())
  useEffect(() => {
    // Each mount gets a fresh controller. In React's strict mode effects are cleaned up and run
    // again, and the first controller would then stay aborted for the life of the component.
    const current = (life.current = new AbortController())
    return () => current.abort()
  }, [])
  async function load() {
    // Taken once at the start, so that the check after the await concerns the mount that began
    // this load.
    const { signal } = life.current
    setIsLoading(true)
    setError('')
    try {
      const thread = await source.loadOlder(signal)
      // loadOlder does not check the signal after its read, so it is done here: a closed panel
      // must not replace anything. Null means that no thread has been read yet.
      if (thread && !signal.aborted) replace(thread)
    } catch (failure) {
      setError(withoutLabel(failure))
    } finally {
      setIsLoading(false)
    }
  }
  return { isLoading, error, load: () => void load() }
}

/**
 * Running is missing because its label depends on whether updates arrive. A status not listed here
 * gives undefined, which React draws as nothing.
 */
const STATUS: Readonly<Partial<Record<string, string>>> = {
  queued: 'Queued',
  succeeded: 'Completed',
  failed: 'Failed',
  stopped: 'Stopped',
  needs_attention: 'Needs attention',
}

/**
 * memo compares both by identity: an attempt that arrives as a new object is drawn again, and a
 * change of isUpdating redraws every attempt.
 */
interface AttemptProps {
  attempt: WorkflowNodeAttempt
  isUpdating: boolean
}

/** Of a long thread, only the attempt that changes is drawn. */
const Attempt = memo(function Attempt({ attempt, isUpdating }: AttemptProps) {
  const { attempt_number: number, input_kind, input_message, output_message, status } = attempt
  const isRunning = status === 'running'
  const runningLabel = isUpdating ? 'Working' : 'Last recorded as running'
  return (
    <article className="attempt" aria-label={`Attempt ${number}`}>
      <header>
        <span>
          Attempt {number} · {input_kind}
        </span>
        <span>
          {isRunning && isUpdating && <Spinner />}
          {isRunning ? runningLabel : STATUS[status ?? '']}
        </span>
      </header>
      <div className="attempt-input" role="group" aria-label="Agent input">
        <WorkflowMessage text={input_message ?? ''} plainText={input_kind === 'initial'} />
      </div>
      <AttemptWork
        attempt={attempt}
        truncated="Some work history could not be recorded. The final answer is shown below when available."
      />
      {output_message ? (
        <div role="group" aria-label="Agent output">
          <WorkflowMessage text={output_message} />
        </div>
      ) : (
        isRunning &&
        !isUpdating && <p className="workflow-note">No output has been recorded yet.</p>
      )}
    </article>
  )
})

/**
 * Keeps the order in which the events are passed. An event without created_at leaves its time
 * blank, since formatting a missing date would throw or mislead.
 */
const NodeActivity = ({ events }: { events: readonly WorkflowRunEvent[] }) => (
  <section className="node-activity" aria-label="Node activity">
    <h3>Activity</h3>
    <ol>
      {events.map((event) => (
        <li key={event.seq}>
          <time>{event.created_at && timeWithSeconds.format(new Date(event.created_at))}</time>
          <span>{runEventLabel(event)}</span>
        </li>
      ))}
    </ol>
  </section>
)
