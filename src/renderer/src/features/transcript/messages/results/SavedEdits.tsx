/*
 * Shows the added and removed line counts of a set of saved edits, with the full comparisons
 * inside a disclosure. Each edit becomes one comparison with its own store, created once per
 * mounted EditComparisons but started only when the line scrolls into view. The totals subscribe
 * to those stores, so the label fills in when the last comparison is known, and the same
 * comparison objects feed the opened views.
 */
import { useCallback, useEffect, useRef, useState, useSyncExternalStore } from 'react'
import {
  type Comparison,
  ComparisonView,
  createComparison,
  withoutNewlineOnlyChanges,
} from '@renderer/features/comparison'
import { Disclosure } from '@renderer/kit/controls/Disclosure'
import { createComparisonClient } from '@renderer/services/loomwell/comparison/comparisonClient'
import type { ComparisonReference } from '@renderer/services/loomwell/comparisonReference'
import { type Connection, useConnection } from '@renderer/services/session/connection'
import './SavedEdits.css'

interface SavedEditsProps {
  path: string
  edits: readonly ComparisonReference[]
}

/** How many lines an agent's edits added and removed, and on demand which. */
export function SavedEdits({ path, edits }: SavedEditsProps) {
  const connection = useConnection()
  if (!connection) return null
  // The comparisons are made once per mount, so a different path or list of edits must remount the
  // component. Serializing them lets a new array with equal contents keep the work already done.
  return (
    <EditComparisons
      key={JSON.stringify([path, edits])}
      path={path}
      edits={edits}
      connection={connection}
    />
  )
}

function compareEdits({ session, transport }: Connection, { path, edits }: SavedEditsProps) {
  const client = createComparisonClient(session, transport)
  // A null before_revision means there is nothing earlier to compare with, so the request starts
  // from an absent document instead of a revision.
  return edits.map(({ node_id, before_revision, after_revision }) =>
    createComparison(client, {
      path,
      request: {
        node_id,
        scope: 'committed_change',
        from: before_revision === null ? { absent: true } : { revision: before_revision },
        to: { revision: after_revision },
      },
    }),
  )
}

/** The sum over all comparisons; undefined until each of them is known. */
function totalOf(comparisons: readonly Comparison[], side: 'added' | 'removed') {
  let total = 0
  for (const { store } of comparisons) {
    const { comparison } = store.getState()
    // One unknown comparison withholds the whole sum: 3 and 4 give 7, but 3 and a pending one give
    // undefined rather than a misleading 3. An empty list gives 0.
    if (!comparison) return undefined
    total += withoutNewlineOnlyChanges(comparison)[side]
  }
  return total
}

function useTotals(comparisons: readonly Comparison[]) {
  // The function must stay the same between renders, or React would unsubscribe from and
  // resubscribe to all the stores each time.
  const subscribe = useCallback(
    (onChange: () => void) => {
      const subscriptions = comparisons.map(({ store }) => store.subscribe(onChange))
      return () => subscriptions.forEach((unsubscribe) => unsubscribe())
    },
    [comparisons],
  )
  // Each side is its own snapshot because a snapshot must compare equal while nothing changes.
  // Numbers do; a fresh object holding both would make React render without end.
  return {
    added: useSyncExternalStore(subscribe, () => totalOf(comparisons, 'added')),
    removed: useSyncExternalStore(subscribe, () => totalOf(comparisons, 'removed')),
  }
}

function EditComparisons({ connection, ...saved }: SavedEditsProps & { connection: Connection }) {
  const frame = useRef<HTMLDivElement>(null)
  const [comparisons] = useState(() => compareEdits(connection, saved))
  const { added, removed } = useTotals(comparisons)

  // A long conversation tells of many edits: each is compared when its line comes into view.
  useEffect(() => {
    let ends: (() => void)[] = []
    const observer = new IntersectionObserver((entries) => {
      if (!entries.some(({ isIntersecting }) => isIntersecting)) return
      // Disconnecting at the first sighting keeps later scrolling from starting the comparisons
      // again.
      observer.disconnect()
      ends = comparisons.map((comparison) => comparison.start())
    })
    if (frame.current) observer.observe(frame.current)
    // If the line was never seen, ends is still empty and only the observer has to go; otherwise
    // each started comparison is ended too.
    return () => {
      observer.disconnect()
      ends.forEach((end) => end())
    }
  }, [comparisons])

  return (
    <div ref={frame} className="saved-edits">
      <Disclosure
        caret="before"
        toggleName={(isOpen) => `${isOpen ? 'Hide' : 'View'} changes to ${saved.path}`}
        label={
          added !== undefined && (
            <>
              <span className="saved-edits-added">+{added}</span>
              <span className="saved-edits-removed">−{removed}</span>
            </>
          )
        }
      >
        {comparisons.map((comparison, index) => (
          <ComparisonView key={index} compact comparison={comparison} />
        ))}
      </Disclosure>
    </div>
  )
}
