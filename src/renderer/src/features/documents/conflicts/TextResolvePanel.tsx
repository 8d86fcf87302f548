import { TriangleAlert } from 'lucide-react'
import { useState } from 'react'
import { Button } from '@renderer/kit/controls/Button'
import './conflicts.css'

export interface ResolvePanelProps {
  mergedContent: string
  /** A resolved text is on its way. */
  resolving?: boolean
  error: string
  onResolve: (content: string) => void
  onLoadLatest: () => void
}

/** Two texts that a person joins by hand. A new merge needs a new panel. */
export function TextResolvePanel({
  mergedContent,
  resolving = false,
  error,
  onResolve,
  onLoadLatest,
}: ResolvePanelProps) {
  const [draft, setDraft] = useState(mergedContent)
  const hasMarkers = draft.includes('<<<<<<<')
  return (
    <section className="resolve-panel" role="alert">
      <header>
        <TriangleAlert />
        <p>
          This document changed elsewhere. Edit the marked regions below to resolve, then Resolve.
        </p>
      </header>
      <textarea
        aria-label="Resolve conflict"
        spellCheck={false}
        value={draft}
        onChange={({ target }) => setDraft(target.value)}
      />
      {error && <p className="resolve-panel-error">{error}</p>}
      <footer>
        <span>
          {hasMarkers &&
            'Still contains conflict markers (<<<<<<<) — remove them before resolving.'}
        </span>
        <Button variant="ghost" disabled={resolving} onClick={onLoadLatest}>
          Load latest
        </Button>
        <Button
          variant="primary"
          loading={resolving}
          disabled={hasMarkers}
          onClick={() => onResolve(draft)}
        >
          Resolve
        </Button>
      </footer>
    </section>
  )
}
