import { useMemo, useRef, useState } from 'react'
import { pendingOperationLabel } from '../activities/progressLabel'
import type { LiveAnswer, StoredMessage } from '../chatMessage'
import { normalizeTurnPresentation } from '../turnWork/history'
import { isTerminalLifecycle } from '../turnWork/lifecycle'
import type { TurnLifecycle, TurnWorkItem } from '../turnWork/records'
import { AgentTurn, type AgentTurnProps } from './AgentTurn'
import { LiveProgress } from './LiveStatus'
import { showLiveTurn, showStoredTurn } from './shownTurn'
import { useTurnWork } from './useTurnWork'

interface AgentMessageProps extends Omit<
  AgentTurnProps,
  'ref' | 'turn' | 'stoppedAtMs' | 'missingWork' | 'note'
> {
  /** Also a question whose turn was stopped before it had an answer. */
  message: LiveAnswer | StoredMessage
  /** Notifications that are shown as cards in another place. */
  cardNotificationIds?: ReadonlySet<string>
}

/**
 * An agent's answer with its work. Give the stored answer the key of the live one that it replaces, such as
 * the turn's id: then its text stays as it is drawn, and where it stands.
 */
export function AgentMessage({
  message,
  cardNotificationIds,
  markdown,
  showReasoning = message.kind === 'live',
  children,
  ...shown
}: AgentMessageProps) {
  const element = useRef<HTMLElement>(null)
  const record = message.kind === 'stored' ? message.turnPresentation : undefined
  const { items: read, isRefused } = useTurnWork(record, element)
  /** Stands there until the stored work of a turn that was stopped is read. */
  const [seen, setSeen] = useState<readonly TurnWorkItem[]>()
  if (message.kind === 'live' && message.state === 'stopped' && message.liveWorkItems !== seen)
    setSeen(message.liveWorkItems)
  const items = read ?? (isRefused ? undefined : seen)
  const turn = useMemo(
    () =>
      message.kind === 'live'
        ? showLiveTurn(message)
        : showStoredTurn(
            { presentation: normalizeTurnPresentation(record), items: items ?? [] },
            message.role === 'assistant' ? { ...message, cardNotificationIds } : {},
          ),
    [message, record, items, cardNotificationIds],
  )
  const isOver = isTerminalLifecycle(turn.lifecycle)
  const citations = message.kind === 'stored' ? message.sources : undefined
  const awaitsCitations = message.kind === 'live' || !isOver
  const withCitations = useMemo(
    () => ({ ...markdown, citations, awaitsCitations }),
    [markdown, citations, awaitsCitations],
  )
  return (
    <AgentTurn
      {...shown}
      ref={element}
      showReasoning={showReasoning}
      turn={turn}
      stoppedAtMs={message.kind === 'live' ? message.workStoppedAtMs : undefined}
      markdown={withCitations}
      // Whoever sees that a turn failed or was stopped knows that its answer is not whole.
      note={noteOf(message, turn.lifecycle)}
      missingWork={record && isOver && !items ? (isRefused ? 'refused' : 'loading') : undefined}
    >
      {message.kind === 'live' && <LiveAnswerStatus answer={message} />}
      {message.kind === 'stored' &&
        (isOver ? (
          children
        ) : (
          <LiveProgress activities={items?.flatMap(({ activity }) => activity ?? [])} />
        ))}
    </AgentTurn>
  )
}

function noteOf(message: LiveAnswer | StoredMessage, lifecycle: TurnLifecycle) {
  if (lifecycle === 'stopped') return 'Stopped'
  return message.kind === 'stored' && lifecycle === 'succeeded' ? message.statusNote : undefined
}

/** What the turn does or waits for. */
function LiveAnswerStatus({ answer }: { answer: LiveAnswer }) {
  const { state, statusNote, liveActivity, currentPhase } = answer
  const activities = answer.liveActivities ?? (liveActivity && [liveActivity])
  if (state === 'failed') return null
  // Nothing moves when the actions of the stored answer come.
  if (state === 'stopped' || state === 'unstored') return <div className="live-status" />
  const note = (state === 'waiting' && pendingOperationLabel(activities)) || statusNote
  return <LiveProgress activities={activities} phase={currentPhase} note={note} />
}
