/*
 * Reads a comparison from the deployment into a typed copy that holds just the agreed members. The
 * outer pickers let nested values through as `anything`; `parseComparisonResult` then runs a
 * picker of its own over each line, part and endpoint. One unreadable piece at any depth makes the
 * whole result undefined, so no comparison is shown with gaps.
 */
import {
  anything,
  flag,
  listOf,
  nullable,
  oneOf,
  picking,
  text,
  wholeNumber,
} from '@shared/json/checks'

const pickSegment = picking({ text, changed: flag })
/**
 * Line numbers start at 1 and `hunk` may be 0. The second group may be missing, but not null.
 */
const pickLine = picking(
  {
    kind: oneOf(['context', 'added', 'removed']),
    text,
    old_line: nullable(wholeNumber(1)),
    new_line: nullable(wholeNumber(1)),
    hunk: wholeNumber(),
  },
  { continued_before: flag, continued_after: flag, segments: listOf(anything) },
)
const pickState = picking({ revision: text, current: flag }, { seq: wholeNumber(1) })
const pickAbsence = picking({ absent: oneOf([true]) })
const pickResult = picking({
  node_id: text,
  scope: oneOf(['saved_states', 'saved_to_current', 'committed_change']),
  precision: oneOf(['retained_state_range', 'exact_saved_edit']),
  from: anything,
  to: anything,
  content_type: text,
  added: wholeNumber(),
  removed: wholeNumber(),
  lines: listOf(anything),
  complete: flag,
  next_cursor: nullable(wholeNumber()),
})

/**
 * What a picker gives when it succeeds, so that the types follow the pickers.
 */
type Picked<Pick extends (value: unknown) => unknown> = NonNullable<ReturnType<Pick>>

export interface ComparisonLine extends Omit<Picked<typeof pickLine>, 'segments'> {
  /** Which parts of the line changed. */
  segments?: Picked<typeof pickSegment>[]
}

/** One of the two compared states; absent when the change created the document. */
type ComparedState = Picked<typeof pickState> | Picked<typeof pickAbsence>

export interface ComparisonResult extends Omit<Picked<typeof pickResult>, 'from' | 'to' | 'lines'> {
  from: ComparedState
  to: ComparedState
  lines: ComparisonLine[]
}

/** Every entry as read; undefined as soon as one cannot be read. */
function readAll<T>(list: readonly unknown[], read: (entry: unknown) => T | undefined) {
  // Three entries of which one fails leave two, and the differing length gives undefined. An empty
  // list gives an empty list, which is truthy and so passes the `&&` chains of the callers.
  const entries = list.map(read).filter((entry) => entry !== undefined)
  return entries.length === list.length ? entries : undefined
}

function pickWholeLine(value: unknown): ComparisonLine | undefined {
  const line = pickLine(value)
  // Covers both a line that could not be read, which stays undefined, and one without marked
  // parts.
  if (!line?.segments) return line && { ...line, segments: undefined }
  const segments = readAll(line.segments, pickSegment)
  return segments && { ...line, segments }
}

/**
 * A state is tried first; `{ absent: false }` is neither and fails.
 */
const pickEndpoint = (value: unknown): ComparedState | undefined =>
  pickState(value) ?? pickAbsence(value)

/** The comparison without what its contract does not name; undefined when it breaks the contract. */
export function parseComparisonResult(answer: unknown): ComparisonResult | undefined {
  const result = pickResult(answer)
  const lines = result && readAll(result.lines, pickWholeLine)
  const from = pickEndpoint(result?.from)
  const to = pickEndpoint(result?.to)
  return result && lines && from && to && { ...result, lines, from, to }
}
