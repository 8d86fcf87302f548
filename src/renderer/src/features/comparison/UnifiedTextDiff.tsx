/*
 * Draws the lines of a comparison in the order they came, with a gap wherever one hunk ends and
 * the next begins. Line numbers share a width taken from the largest one: 120 gives 3 digits, and
 * no lines at all give 1. The row for a single line is exported together with that width, so that
 * other lists of lines can look the same.
 */
import { classNames } from '@renderer/kit/controls/classNames'
import { ExactText } from '@renderer/kit/controls/ExactText'
import type {
  ComparisonLine,
  ComparisonResult,
} from '@renderer/services/loomwell/comparison/comparisonResult'
import { withoutLineEnding, withoutNewlineOnlyChanges } from './newlineChanges'
import './UnifiedTextDiff.css'

const MARKERS = { added: '+', removed: '−', context: ' ' }

interface UnifiedTextDiffProps {
  comparison: ComparisonResult
  /** Without counts, and without changes of line endings. */
  compact?: boolean
}

/** The changed lines of a text with a little of what stands around them. */
export function UnifiedTextDiff({ comparison, compact = false }: UnifiedTextDiffProps) {
  // An incomplete comparison comes back unaltered, so a compact view may show changed line endings
  // until the last page is there.
  const { added, removed, lines } = compact ? withoutNewlineOnlyChanges(comparison) : comparison
  // The compact form disappears when nothing but line endings changed; the full form says that
  // there are no text changes.
  if (compact && added === 0 && removed === 0) return null
  return (
    <section
      className={classNames('text-diff', compact && 'text-diff--compact')}
      aria-label="Text changes"
      style={{ '--digits': digitsOf(lines) }}
    >
      {!compact && (
        <p className="text-diff-count">
          +{added} / −{removed} source lines
        </p>
      )}
      {!compact && lines.length === 0 && <p>No text changes.</p>}
      <ul>
        {lines.map((line, index) => {
          // With hunks 1, 1, 2 only the third line gets a gap before it. The first line never
          // does, whatever its hunk.
          const isNewHunk = index > 0 && lines[index - 1]?.hunk !== line.hunk
          return <DiffLine key={index} line={line} isNewHunk={isNewHunk} />
        })}
      </ul>
    </section>
  )
}

/** How many digits the longest line number has. */
export const digitsOf = (lines: readonly ComparisonLine[]): number =>
  String(
    lines.reduce((last, { old_line, new_line }) => Math.max(last, old_line ?? 0, new_line ?? 0), 0),
  ).length

/**
 * A source line may be split over several rows. The arrow marks a row that continues an earlier
 * one, and the note on a missing final newline waits for the last piece, since the pieces before
 * it have no line feed of their own to miss.
 */
export const DiffLine = ({ line, isNewHunk }: { line: ComparisonLine; isNewHunk: boolean }) => (
  <>
    {isNewHunk && <li className="text-diff-gap">⋯</li>}
    <li className={`text-diff-line text-diff-line--${line.kind}`}>
      <span aria-hidden="true">{line.old_line}</span>
      <span aria-hidden="true">{line.new_line}</span>
      <span role="img" aria-label={line.kind}>
        {MARKERS[line.kind]}
      </span>
      <span>
        {line.continued_before && (
          <span role="img" aria-label="Continued source line">
            ↪{' '}
          </span>
        )}
        {line.segments ? (
          line.segments.map(({ text, changed }, index) => {
            const words = <ExactText key={index} text={withoutLineEnding(text)} />
            return changed ? <u key={index}>{words}</u> : words
          })
        ) : (
          <ExactText text={withoutLineEnding(line.text)} />
        )}
        {!line.continued_after && !line.text.endsWith('\n') && <small> ⏎ No final newline</small>}
      </span>
    </li>
  </>
)
