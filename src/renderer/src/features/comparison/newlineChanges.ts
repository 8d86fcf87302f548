/*
 * Folds a removed line and the added line right after it into one unchanged line when only their
 * endings differ.
 */
import type {
  ComparisonLine,
  ComparisonResult,
} from '@renderer/services/loomwell/comparison/comparisonResult'

export const withoutLineEnding = (text: string): string => text.replace(/\r?\n$/, '')

const isWhole = (line: ComparisonLine) => !line.continued_before && !line.continued_after

const differOnlyInLineEnding = (removed: ComparisonLine, added: ComparisonLine) =>
  removed.kind === 'removed' &&
  added.kind === 'added' &&
  removed.hunk === added.hunk &&
  isWhole(removed) &&
  isWhole(added) &&
  removed.text !== added.text &&
  withoutLineEnding(removed.text) === withoutLineEnding(added.text)

/** Shows lines whose ending alone changed as unchanged. Only a complete comparison can tell which these are. */
export function withoutNewlineOnlyChanges(comparison: ComparisonResult): ComparisonResult {
  if (!comparison.complete) return comparison
  const lines: ComparisonLine[] = []
  let folded = 0
  for (const line of comparison.lines) {
    // The last line kept, so only direct neighbours fold. In the order removed a, removed b, added
    // a, added b nothing does.
    const before = lines.at(-1)
    if (before && differOnlyInLineEnding(before, line)) {
      const { segments: _, ...unchanged } = line
      // Text and new number come from the added line, the old number from the removed one. The
      // segments go, as they would still underline a change.
      lines[lines.length - 1] = { ...unchanged, kind: 'context', old_line: before.old_line }
      folded += 1
    } else lines.push(line)
  }
  return {
    ...comparison,
    lines,
    added: comparison.added - folded,
    removed: comparison.removed - folded,
  }
}
