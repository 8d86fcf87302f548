/*
 * Shows the merged text for editing and hands over the draft once no conflict marker is left in
 * it. The draft begins with what was typed earlier, if there is any, and each edit is also
 * reported through onJoin.
 */
import { useLayoutEffect, useRef, useState } from 'react'
import { ResolvePanel, type ResolvePanelProps } from './ResolvePanel'

const MARKER = '<<<<<<<'

/** In a long document the first marked region is far below the top. Tab leads to it, too. */
function showFirstConflict(field: HTMLTextAreaElement) {
  const { value, clientHeight } = field
  const at = value.indexOf(MARKER)
  if (at < 0) return
  // Measures the text above the marker by briefly cutting off the rest. If that part is 1000 high
  // in a field of 400, 600 are hidden, and scrolling to 600 + 200 = 800 puts the marker about
  // mid-field.
  field.value = value.slice(0, at)
  const hiddenAbove = field.scrollHeight - clientHeight
  field.value = value
  // Has to follow the restored value, since assigning a value moves the caret.
  field.setSelectionRange(at, at)
  if (hiddenAbove > 0) field.scrollTop = hiddenAbove + clientHeight / 2
}

/** Two texts that a person joins by hand. */
export function TextResolvePanel({
  mergedContent,
  joinedText = mergedContent,
  onJoin,
  onResolve,
  ...panel
}: ResolvePanelProps) {
  const [draft, setDraft] = useState(joinedText)
  const field = useRef<HTMLTextAreaElement>(null)
  // A layout effect runs before the browser paints, so the shortened text is not seen.
  useLayoutEffect(() => {
    if (field.current) showFirstConflict(field.current)
  }, [])
  // The hint also disables Resolve; an empty one enables it.
  const hint = draft.includes(MARKER)
    ? 'Still contains conflict markers (<<<<<<<) — remove them before resolving.'
    : ''
  return (
    <ResolvePanel
      {...panel}
      title="This document changed elsewhere. Edit the marked regions below to resolve, then Resolve."
      hint={hint}
      onResolve={() => onResolve(draft)}
    >
      <textarea
        ref={field}
        aria-label="Resolve conflict"
        spellCheck={false}
        value={draft}
        onChange={({ target }) => {
          setDraft(target.value)
          onJoin?.(target.value)
        }}
      />
    </ResolvePanel>
  )
}
