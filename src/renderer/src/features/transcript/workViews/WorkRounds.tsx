/*
 * Draws the work of one turn, round by round, as activity lists, prose, steering messages and
 * status lines. Within a round, `piecesOf` joins neighbouring activities into one list and passes
 * other items through singly to `WorkItem`, which picks a component by kind. The lifecycle steers
 * both: until it is terminal, the container is labelled as a live response and status lines may
 * count down. The outer memo compares items by identity, so a redraw is skipped only when the
 * caller hands over the same item objects again.
 */
import { memo } from 'react'
import { useClock } from '@renderer/kit/controls/useClock'
import { MarkdownMessage, type MarkdownMessageProps } from '@renderer/features/markdown'
import type { ActivityBubbleRow } from '../activities/rowList'
import { workItemsByRound } from '../turnWork/items'
import { isTerminalLifecycle } from '../turnWork/lifecycle'
import type { TurnLifecycle, TurnWorkItem } from '../turnWork/records'
import { ActivityList } from './ActivityList'
import { retryCountdownText } from './retryCountdown'
import { SteeringMessage } from './SteeringMessages'
import { withSheetTitles, workRows } from './workRows'
import './WorkRounds.css'

/** What the links and images of a turn's texts need. Keep the record while it is the same. */
export type TurnMarkdown = Omit<MarkdownMessageProps, 'text' | 'renderChatBlocks'>

/**
 * The comparison passed to `memo` below names these props by hand. A prop added here has to be
 * added there too, or a change to it alone redraws nothing.
 */
interface WorkRoundsProps {
  items: readonly TurnWorkItem[]
  lifecycle: TurnLifecycle
  showReasoning: boolean
  markdown?: TurnMarkdown
}

/** Neighbouring activities share a list, so that runs of searches can be folded. */
type Piece = { key: string; rows: ActivityBubbleRow[] } | { key: string; item: TurnWorkItem }

/**
 * Two activities with two rows and one row, then a text, then another activity give three pieces:
 * a list of three rows, the text, and a new list. A list takes its key from the first item that
 * has rows, so it keeps that key while rows are added at its end.
 */
function piecesOf(items: readonly TurnWorkItem[], lifecycle: TurnLifecycle): readonly Piece[] {
  const pieces: Piece[] = []
  for (const item of items) {
    const { activity } = item
    if (item.kind !== 'activity') pieces.push({ key: item.id, item })
    else if (activity) {
      const rows = workRows(activity, lifecycle)
      const last = pieces.at(-1)
      // An activity without rows adds nothing and opens no list, so the activities on either side
      // of it still share one. The copy made for a new list matters because later rows are pushed
      // into it, which must not change the array that `workRows` returned.
      if (last && 'rows' in last) last.rows.push(...rows)
      else if (rows.length > 0) pieces.push({ key: item.id, rows: [...rows] })
    }
  }
  return pieces
}

const isSameList = (a: readonly unknown[], b: readonly unknown[]): boolean =>
  a.length === b.length && a.every((entry, index) => entry === b[index])

/** What an agent wrote, did and was told during a turn. Words that are added to its answer redraw none of it. */
export const WorkRounds = memo(
  function WorkRounds({ items, lifecycle, ...shown }: WorkRoundsProps) {
    return (
      <div
        className="work-rounds"
        {...(!isTerminalLifecycle(lifecycle) && { role: 'note', 'aria-label': 'Live response' })}
      >
        {workItemsByRound(withSheetTitles(items)).map(({ round, items: roundItems }) => (
          <div key={round} className="work-round" data-round={round}>
            {piecesOf(roundItems, lifecycle).map((piece) =>
              'rows' in piece ? (
                <ActivityList key={piece.key} rows={piece.rows} variant="live" />
              ) : (
                <WorkItem
                  key={piece.key}
                  item={piece.item}
                  isOver={isTerminalLifecycle(lifecycle)}
                  {...shown}
                />
              ),
            )}
          </div>
        ))}
      </div>
    )
  },
  (before, now) =>
    isSameList(before.items, now.items) &&
    before.lifecycle === now.lifecycle &&
    before.showReasoning === now.showReasoning &&
    before.markdown === now.markdown,
)

interface WorkItemProps extends Pick<WorkRoundsProps, 'showReasoning' | 'markdown'> {
  item: TurnWorkItem
  isOver: boolean
}

const WorkItem = memo(function WorkItem({ item, isOver, showReasoning, markdown }: WorkItemProps) {
  const { kind, text } = item
  // An item without text leaves no empty element behind, whatever its kind.
  if (!text) return null
  switch (kind) {
    case 'reasoning_summary':
      return (
        showReasoning && (
          <div className="work-reasoning">
            <MarkdownMessage {...markdown} text={text} />
          </div>
        )
      )
    case 'assistant_text':
      return <MarkdownMessage {...markdown} text={text} renderChatBlocks />
    case 'steering':
      return <SteeringMessage text={text} />
    // Activities never get here, as `piecesOf` has taken them out, so this draws the kinds not
    // named above, such as a retry status.
    default:
      return <WorkStatus item={item} isOver={isOver} />
  }
})

function WorkStatus({ item, isOver }: Pick<WorkItemProps, 'item' | 'isOver'>) {
  // The clock is asked to run only while the turn goes on and the item has a start to count from;
  // otherwise the line has nothing that changes with time.
  const nowMs = useClock(!isOver && item.createdAtMs !== undefined)
  return (
    <p className="work-status" role="status">
      {isOver ? item.text : retryCountdownText(item, nowMs)}
    </p>
  )
}
