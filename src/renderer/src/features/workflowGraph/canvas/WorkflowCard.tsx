/*
 * Draws one step as a button between the handles where its routes end and begin. The outer
 * component reads the shared canvas states and reduces them to a few plain props for its step; the
 * inner one is memoized on these. So when the selection moves, only the two cards concerned are
 * drawn again. What the look of a card tells is repeated in a hidden paragraph for screen readers.
 */
import { Handle, type NodeProps, Position } from '@xyflow/react'
import {
  Bot,
  CalendarClock,
  Check,
  CircleAlert,
  CircleDashed,
  Flag,
  type LucideIcon,
  Square,
  UserRound,
  Webhook,
} from 'lucide-react'
import { memo, use, useId } from 'react'
import { classNames } from '@renderer/kit/controls/classNames'
import { Spinner } from '@renderer/kit/controls/Spinner'
import { type CardNode, isStart, type StepKind, type WorkflowStep } from './drawing'
import { CanvasStates, type WorkflowNodeState } from './states'

/**
 * An icon and a word for each kind. The `Record` type makes the compiler ask for an entry when a
 * kind is added.
 */
const KINDS: Record<StepKind, [LucideIcon, string]> = {
  schedule: [CalendarClock, 'Schedule'],
  webhook: [Webhook, 'Webhook'],
  agent: [Bot, 'Agent'],
  review: [UserRound, 'Review'],
  end: [Flag, 'Outcome'],
  other: [CircleDashed, 'Step'],
}

/**
 * Null means that `State` draws the sign itself: a spinner for "running", an empty element for
 * "waiting".
 */
const STATES: Record<WorkflowNodeState, [LucideIcon | null, string]> = {
  completed: [Check, 'Completed'],
  running: [null, 'Running'],
  waiting: [null, 'Waiting for review'],
  attention: [CircleAlert, 'Needs attention'],
  failed: [CircleAlert, 'Failed'],
  stopped: [Square, 'Stopped'],
}

/**
 * Without `nodeStates` there is no run to show, so no card counts as ahead; with them, each step
 * that has no state yet does.
 */
export function WorkflowCard({ id, data }: NodeProps<CardNode>) {
  const { nodeStates, selectedNodeId, highlightedNodeId, nodesWithIssues, onSelectNode } =
    use(CanvasStates)
  return (
    <Card
      {...data}
      state={nodeStates?.[id]}
      isAhead={nodeStates !== undefined && !nodeStates[id]}
      isSelected={id === selectedNodeId}
      isHighlighted={id === highlightedNodeId}
      hasIssue={nodesWithIssues?.includes(id) ?? false}
      onSelect={onSelectNode}
    />
  )
}

interface CardProps {
  step: WorkflowStep
  /** For those who can't see the routes. */
  leadsTo: string
  state?: WorkflowNodeState
  /** A run hasn't come here yet. */
  isAhead: boolean
  isSelected: boolean
  isHighlighted: boolean
  hasIssue: boolean
  onSelect(id: string): void
}

/** One step. Its words are large, since most of the time the canvas is shown at three quarters. */
const Card = memo(function Card(props: CardProps) {
  const { step, leadsTo, state, isAhead, isSelected, isHighlighted, hasIssue, onSelect } = props
  const { id, intent, kind: kindOfStep, title } = step
  // Ties the button to its hidden paragraph. The id is unique on the page, even if two canvases
  // show the same step.
  const details = useId()
  const [Icon, kind] = KINDS[kindOfStep]
  // The button's `aria-label` replaces its content for screen readers, so kind, state and intent
  // are said here. Empty parts are filtered out: a running agent without issue or intent that
  // leads to "Approve" gives "Agent. Running. Leads to Approve".
  const description = [
    kind,
    state && STATES[state][1],
    hasIssue && 'Has an issue',
    intent,
    leadsTo && `Leads to ${leadsTo}`,
  ]
  return (
    <>
      {!isStart(step) && (
        <Handle type="target" position={Position.Left} aria-label={`Connect to ${title}`} />
      )}
      <button
        type="button"
        className={classNames(
          'workflow-card',
          `workflow-card--${kindOfStep}`,
          state && `workflow-card--${state}`,
          isAhead && 'workflow-card--ahead',
          isHighlighted && 'is-highlighted',
        )}
        aria-label={`Select ${title}`}
        aria-current={isSelected}
        aria-describedby={details}
        onClick={() => onSelect(id)}
      >
        <b>{title}</b>
        <span className="workflow-card-intent">{intent}</span>
        <span className="workflow-card-kind">
          <Icon />
          {kind}
        </span>
        {state ? <State state={state} /> : hasIssue && <IssueMark />}
      </button>
      <p id={details} hidden>
        {description.filter(Boolean).join('. ')}
      </p>
      {kindOfStep !== 'end' && (
        <Handle type="source" position={Position.Right} aria-label={`Connect from ${title}`} />
      )}
    </>
  )
})

/**
 * Shown only while the step has no state. It is hidden from screen readers, as the description
 * already says "Has an issue".
 */
const IssueMark = () => <CircleAlert className="workflow-card-issue" aria-hidden="true" />

function State({ state }: { state: WorkflowNodeState }) {
  const [Icon, text] = STATES[state]
  return (
    <span className="workflow-card-state">
      {Icon ? <Icon /> : state === 'running' ? <Spinner /> : <i />}
      {text}
    </span>
  )
}
