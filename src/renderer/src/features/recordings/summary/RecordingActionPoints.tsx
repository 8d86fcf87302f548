/*
 * Draws action point text as headings, paragraphs and checkboxes, in the order in which the parser
 * returns the lines. No ticks are kept here: a click only reports the index of the action and the
 * wanted state, and the box changes once the caller passes text with the new mark.
 */
import { useId } from 'react'
import { parseActionPoints } from './actionPoints'

interface RecordingActionPointsProps {
  actionPoints: string
  /** Without it they are there to read. */
  onToggle?(index: number, isDone: boolean): void
}

export function RecordingActionPoints({ actionPoints, onToggle }: RecordingActionPointsProps) {
  const titleId = useId()
  return (
    <aside className="recording-action-points" aria-labelledby={titleId}>
      <h2 id={titleId}>Action Points</h2>
      {parseActionPoints(actionPoints).map((line, place) => {
        if (line.kind !== 'action') {
          const Line = line.kind === 'owner' ? 'h3' : 'p'
          return <Line key={place}>{line.text}</Line>
        }
        return (
          <label key={place}>
            <input
              type="checkbox"
              checked={line.isDone}
              disabled={!onToggle}
              onChange={({ target }) => onToggle?.(line.index, target.checked)}
            />
            <span>{line.text}</span>
          </label>
        )
      })}
    </aside>
  )
}
