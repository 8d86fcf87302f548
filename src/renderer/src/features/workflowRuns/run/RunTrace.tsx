/*
 * Draws the log of a run as a table in which only the lines near the visible part exist in the
 * DOM. Each line carries its node's id as a data attribute, and the table handles clicks, pointer
 * and focus for all of them by looking that id up from the event's target. Selecting opens the
 * step's panel, while hovering or focusing only highlights it on the graph. The Tab key stops at
 * the table once, and the arrow keys move between lines from there.
 */
import { type KeyboardEvent, memo, type RefObject, type SyntheticEvent, useRef } from 'react'
import { useFollowEnd } from '@renderer/features/transcript'
import { timeWithSeconds } from '@renderer/kit/lib/dateAndTime'
import type { WorkflowGraph } from '@renderer/services/loomwell/workflows/graph'
import type { WorkflowRunEvent } from '@renderer/services/loomwell/workflows/runRecords'
import { nodeTitle, runEventLabel, runIsLive } from '../runWording'
import type { RunSnapshot } from './createRunLog'
import { useLinesInView } from './useLinesInView'

interface RunTraceProps {
  snapshot: RunSnapshot
  isConnected: boolean
  selectedId: string | null
  canOpen(nodeId: string): boolean
  onSelect(nodeId: string): void
  /** Shows on the graph which step a line belongs to. */
  onHighlight(nodeId: string | null): void
}

/**
 * Walks up from the event's target to the nearest line. The header row and the empty space belong
 * to no line and give null.
 */
const nodeAt = ({ target }: SyntheticEvent): string | null =>
  (target instanceof Element && target.closest<HTMLElement>('[data-node]')?.dataset.node) || null

/**
 * Without a connection the wording claims nothing about now, whatever status the run was last
 * known to have.
 */
const positionLabel = ({ status }: RunSnapshot['run'], isConnected: boolean): string => {
  if (!isConnected) return 'Last confirmed position'
  if (status === 'running') return 'Running at'
  return status === 'queued' ? 'Queued for' : 'Current node'
}

const traceNote = (run: RunSnapshot['run'], isConnected: boolean): string => {
  if (!isConnected) return 'Updates disconnected'
  return runIsLive(run) ? 'Live · updates every 2 seconds' : 'Execution trace'
}

/** What has happened so far, line by line. The newest stays in view until somebody scrolls up. */
export function RunTrace(props: RunTraceProps) {
  const { snapshot, isConnected, selectedId, canOpen, onSelect, onHighlight } = props
  const { events, graph, run } = snapshot
  const scroller = useRef<HTMLDivElement>(null)
  const content = useRef<HTMLDivElement>(null)
  /** What the pointer is over comes first. */
  const hoveredNode = useRef<string | null>(null)
  // Kept apart from the hovered node, so that the highlight can fall back to the focused line when
  // the pointer leaves.
  const focusedNode = useRef<string | null>(null)
  useFollowEnd(scroller, content, 1)
  // Gives the range of events to draw and the style that stands in for the rest of them.
  const lines = useLinesInView(scroller, events.length)

  function moveFocus(event: KeyboardEvent) {
    const step = { ArrowUp: -1, ArrowDown: 1 }[event.key]
    // Any other key is left to the browser, so the keys that scroll keep working.
    if (!step) return
    // Finds only the lines drawn at the moment, and of each only its first link. Lines that cannot
    // be opened have none and are skipped.
    const links = [...(content.current?.querySelectorAll<HTMLElement>('[data-line]') ?? [])]
    const current = links.findIndex((link) => link === document.activeElement)
    event.preventDefault()
    // With no line focused, either arrow goes to the newest one, at(-1). On the first line, up
    // gives 0 - 1 = -1, which Math.max turns into 0; without it the focus would jump to the end.
    // Down from the last line finds nothing and leaves the focus where it is.
    links.at(current === -1 ? -1 : Math.max(0, current + step))?.focus()
  }
  // Either place can change, but the result is worked out from both: a focus that moves under a
  // resting pointer does not take the highlight away from it.
  function highlight(place: RefObject<string | null>, node: string | null) {
    place.current = node
    onHighlight(hoveredNode.current ?? focusedNode.current)
  }
  const lineOf = (event: WorkflowRunEvent) => {
    // The event that started the run is tied to the trigger rather than to a node. An event with
    // neither gets an empty id.
    const node = event.kind === 'trigger_accepted' ? graph.trigger.id : (event.node_id ?? '')
    return { node, isLink: canOpen(node), isSelected: node === selectedId }
  }

  // Since only some rows exist in the DOM, their numbers come from the events. The header is row 1
  // and an event with seq 7 is row 8; if that is the last one, the row count is 8 too.
  return (
    <section className="run-trace" aria-label="Run trace">
      <header>
        <h2>Flow Log</h2>
        <span>{traceNote(run, isConnected)}</span>
        <span>
          {positionLabel(run, isConnected)}: {nodeTitle(graph, run.current_node_id)}
        </span>
      </header>
      <div
        ref={scroller}
        className="run-trace-lines"
        role="table"
        aria-label="Flow Log"
        aria-rowcount={(events.at(-1)?.seq ?? 0) + 1}
        tabIndex={0}
        onScroll={lines.onScroll}
        onKeyDown={moveFocus}
        onClick={(event) => {
          const node = nodeAt(event)
          // The whole line carries the node's id, but only its buttons open it. A click beside
          // them, for example to select text, does nothing.
          const isLink = event.target instanceof Element && event.target.closest('button')
          if (node && isLink) onSelect(node)
        }}
        onPointerOver={(event) => highlight(hoveredNode, nodeAt(event))}
        onPointerLeave={() => highlight(hoveredNode, null)}
        onFocus={(event) => highlight(focusedNode, nodeAt(event))}
        onBlur={() => highlight(focusedNode, null)}
      >
        <div ref={content}>
          <div className="visually-hidden" role="row">
            {['Time', 'Node', 'Activity'].map((column) => (
              <span key={column} role="columnheader">
                {column}
              </span>
            ))}
          </div>
          <div role="rowgroup" style={lines.space}>
            {events.slice(lines.from, lines.to).map((event) => (
              <TraceLine key={event.seq} event={event} graph={graph} {...lineOf(event)} />
            ))}
          </div>
          {run.status === 'running' && run.current_node_id && (
            <NowLine
              title={nodeTitle(graph, run.current_node_id)}
              node={run.current_node_id}
              isConnected={isConnected}
              isSelected={run.current_node_id === selectedId}
            />
          )}
        </div>
      </div>
    </section>
  )
}

/**
 * The link's state arrives as plain values, so memo can compare them although lineOf makes a new
 * object at each render. A line is spared the redraw only while its event and graph stay the same
 * objects.
 */
interface TraceLineProps {
  event: WorkflowRunEvent
  graph: WorkflowGraph
  node: string
  isLink: boolean
  isSelected: boolean
}

/** Of a long log, only the lines that change are drawn. */
const TraceLine = memo(function TraceLine(props: TraceLineProps) {
  const { event, graph, node, isLink, isSelected } = props
  const { created_at: time, node_id } = event
  const title = nodeTitle(graph, node_id)
  const text = runEventLabel(event)
  const names = linkNames(graph, node, title, text)
  const link = { isLink, isSelected }
  // An empty id drops the data attribute altogether, so such a line highlights nothing.
  return (
    <div
      className="run-trace-line"
      role="row"
      aria-rowindex={event.seq + 1}
      data-node={node || undefined}
    >
      <time role="cell" dateTime={time ?? undefined}>
        {time && timeWithSeconds.format(new Date(time))}
      </time>
      <span role="cell">
        <NodeLink {...link} name={names.title} text={title} isLine />
      </span>
      <span role="cell">{text && <NodeLink {...link} name={names.text} text={text} />}</span>
    </div>
  )
})

/** What the two links of a line say to those who don't see where they lead. */
function linkNames(graph: WorkflowGraph, node: string, title: string, text: string) {
  // The trigger is looked at first, then the ends; whatever is left is named as a thread. These
  // names follow what the inspector opens for the id.
  if (node === graph.trigger.id)
    return { title: `Open webhook input: ${title}`, text: `Open webhook input: ${text}` }
  if (graph.nodes.some(({ id, type }) => id === node && type === 'end')) {
    const name = `Open ${title} final result`
    return { title: name, text: `${name}: ${text}` }
  }
  return { title: `Open ${title} execution thread`, text: `Open ${title} thread: ${text}` }
}

interface NowLineProps {
  title: string
  node: string
  isConnected: boolean
  isSelected: boolean
}

/**
 * Stands below the logged events while the run is at a step. It carries the node's id like they
 * do, so the table's handlers serve it as well.
 */
function NowLine({ title, node, isConnected, isSelected }: NowLineProps) {
  const link = { isLink: true, isSelected }
  return (
    <div className="run-trace-line" role="row" data-node={node}>
      <span role="cell">Now</span>
      <span role="cell">
        <NodeLink {...link} name={`Open ${title} execution thread`} text={title} isLine />
      </span>
      <span role="cell">
        <NodeLink
          {...link}
          name={`Follow ${title} execution thread`}
          text={isConnected ? 'Running…' : 'Last confirmed as running'}
        />
      </span>
    </div>
  )
}

interface NodeLinkProps {
  name: string
  text: string
  isLink: boolean
  isSelected: boolean
  /** The arrow keys stop here. */
  isLine?: boolean
}

/**
 * The button has no click handler because the table listens for it. It is left out of the Tab
 * order, since a long log would otherwise add two stops for every line. The marker for the arrow
 * keys is an empty attribute: present on the first link, absent on the second.
 */
const NodeLink = ({ name, text, isLink, isSelected, isLine }: NodeLinkProps) =>
  isLink ? (
    <button
      type="button"
      tabIndex={-1}
      data-line={isLine ? '' : undefined}
      aria-label={name}
      aria-pressed={isSelected}
    >
      {text}
    </button>
  ) : (
    text
  )
