import { useState } from 'react'
import { ResolvePanel, type ResolvePanelProps } from './ResolvePanel'

/** Two texts that a person joins by hand. */
export function TextResolvePanel({
  mergedContent,
  joinedText = mergedContent,
  onJoin,
  onResolve,
  ...panel
}: ResolvePanelProps) {
  const [draft, setDraft] = useState(joinedText)
  const hint = draft.includes('<<<<<<<')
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
