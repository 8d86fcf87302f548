import type { ReactNode } from 'react'
import { Disclosure } from '@renderer/kit/controls/Disclosure'
import { useClock } from '@renderer/kit/controls/useClock'
import { formatTurnDuration } from '../turnWork/duration'
import { isTerminalLifecycle } from '../turnWork/lifecycle'
import type { TurnLifecycle, TurnWorkItem } from '../turnWork/records'
import type { ShownTurn } from './shownTurn'
import './WorkDisclosure.css'
import { type TurnMarkdown, WorkRounds } from './WorkRounds'
import { workRows } from './workRows'

interface WorkDisclosureProps {
  turn: Pick<ShownTurn, 'lifecycle' | 'durationMs' | 'work'>
  /** When a person stopped the turn, which may not be over yet. */
  stoppedAtMs?: number
  showReasoning?: boolean
  markdown?: TurnMarkdown
  /** Stands in for work that is not known. */
  placeholder?: ReactNode
}

/** What the agent of a turn did: open while it works, folded to one line once it is done. */
export function WorkDisclosure({
  turn,
  stoppedAtMs,
  showReasoning = false,
  markdown,
  placeholder,
}: WorkDisclosureProps) {
  const { lifecycle, durationMs, work } = turn
  const isOver = isTerminalLifecycle(lifecycle)
  const hasContent = work.some((item) => isVisible(item, lifecycle, showReasoning))
  const label = <WorkTime durationMs={durationMs} isOver={isOver} stoppedAtMs={stoppedAtMs} />
  if (isOver && !hasContent && !placeholder)
    return durationMs(0) === null ? null : <p className="turn-work-label">{label}</p>
  return (
    <div role="region" aria-label="Agent work history">
      {/* Another key folds the work at once: the answer below it must not travel. */}
      <Disclosure key={isOver ? 'over' : 'running'} label={label} isInitiallyOpen={!isOver}>
        {placeholder ?? (
          <WorkRounds
            items={work}
            lifecycle={lifecycle}
            showReasoning={showReasoning}
            markdown={markdown}
          />
        )}
      </Disclosure>
    </div>
  )
}

function isVisible(
  { kind, text, activity }: TurnWorkItem,
  lifecycle: TurnLifecycle,
  showReasoning: boolean,
): boolean {
  if (kind === 'activity') return activity !== undefined && workRows(activity, lifecycle).length > 0
  return Boolean(text) && (kind !== 'reasoning_summary' || showReasoning)
}

interface WorkTimeProps extends Pick<WorkDisclosureProps, 'stoppedAtMs'> {
  /** How long it has taken until then; null when nobody knows. */
  durationMs: ShownTurn['durationMs']
  isOver: boolean
}

/** "Working for 12s". Only this line is drawn again every second. */
export function WorkTime({ durationMs, isOver, stoppedAtMs }: WorkTimeProps) {
  const isRunning = !isOver && stoppedAtMs === undefined
  const nowMs = useClock(isRunning)
  const duration = durationMs(stoppedAtMs ?? nowMs)
  if (duration === null) return isRunning ? 'Working' : 'Work history'
  return `${isRunning ? 'Working' : 'Worked'} for ${formatTurnDuration(duration)}`
}
