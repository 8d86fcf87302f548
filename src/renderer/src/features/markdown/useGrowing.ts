import { useMemo } from 'react'
import { grow, startGrowing, type Growing } from './growing'
import { addEffort, NO_EFFORT } from './isTangled'
import type { TextOptions } from './text/textReader'

/**
 * A text that is still coming. `settled` only ever grows at its end; `end` is short and may still change.
 * So a word costs the same however long the text has become: nobody joins the whole of it for a frame.
 */
export interface StreamingText {
  readonly settled: string
  readonly end: string
}

/** Keeps what it has read of a text, so that more of the same text only adds to it. */
function createTextCache(options: TextOptions) {
  const start = { settled: '', growing: startGrowing(options), effort: NO_EFFORT }
  let kept = start
  return (text: string | StreamingText): Growing | null => {
    const { settled, end } = typeof text === 'string' ? { settled: text, end: '' } : text
    if (settled !== kept.settled) {
      const before = settled.startsWith(kept.settled) ? kept : start
      const delta = settled.slice(before.settled.length)
      const effort = addEffort(before.effort, delta)
      const growing = effort.isTooMuch ? before.growing : grow(before.growing, delta)
      kept = { settled, growing, effort }
    }
    if (addEffort(kept.effort, end).isTooMuch) return null
    return grow(kept.growing, end, typeof text === 'string')
  }
}

/** The blocks of a text; null when it is tangled. */
export function useGrowing(
  text: string | StreamingText,
  { preserveSourceText, renderImageLinks }: TextOptions,
): Growing | null {
  const read = useMemo(
    () => createTextCache({ preserveSourceText, renderImageLinks }),
    [preserveSourceText, renderImageLinks],
  )
  return useMemo(() => read(text), [read, text])
}
