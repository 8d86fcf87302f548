/*
 * Reads a comparison page by page into a store that views can follow. Starting reads from cursor
 * 0, loading more moves the cursor to where the last page ended, and retrying repeats the read at
 * the cursor as it stands. Every read runs under a signal, and an answer whose signal was aborted
 * changes nothing.
 */
import { createStore } from 'zustand/vanilla'
import { latest } from '@shared/async/latest'
import type { Startable } from '@shared/startable'
import type { ReadableStore } from '@renderer/kit/lib/readableStore'
import type {
  ComparisonClient,
  ComparisonRequest,
} from '@renderer/services/loomwell/comparison/comparisonClient'
import type { ComparisonResult } from '@renderer/services/loomwell/comparison/comparisonResult'
import type { ReadContext } from '@renderer/services/loomwell/readContext'
import { failureMessage, isConflict, isNotOffered } from '@renderer/services/loomwell/transport'

export interface ComparisonTarget {
  /** The document's knowledge path. */
  path: string
  request: ComparisonRequest
  context?: ReadContext
}

interface ComparisonState {
  /** The pages read so far as one; a later page that fails takes nothing away. */
  comparison?: ComparisonResult
  isLoading: boolean
  failure?: ComparisonFailure
}

interface ComparisonFailure {
  message: string
  /** The deployment cannot compare these states, now or later. */
  isUnavailable: boolean
}

/** Two states of a document held against each other by the deployment, page by page. */
export interface Comparison extends Startable {
  readonly store: ReadableStore<ComparisonState>
  /** Reads on where a page has failed. */
  retry(): void
  loadMore(): void
}

/**
 * Tells failures that rule the comparison out from those worth another try. A conflict asks people
 * to refresh first.
 */
function describeFailure(failure: unknown): ComparisonFailure {
  if (isNotOffered(failure))
    return {
      message:
        'These exact changes are unavailable. The required source states or comparison support are not retained on this server.',
      isUnavailable: true,
    }
  const message = isConflict(failure)
    ? 'The Current document or path changed. Refresh history and retry.'
    : failureMessage(failure, 'Could not load changes.')
  return { message, isUnavailable: false }
}

/**
 * Counts, completeness and the next cursor come from the newest page; only the lines add up.
 */
const joinPages = (before: ComparisonResult | undefined, page: ComparisonResult) =>
  before ? { ...page, lines: [...before.lines, ...page.lines] } : page

export function createComparison(
  client: ComparisonClient,
  { path, request, context }: ComparisonTarget,
): Comparison {
  const store = createStore<ComparisonState>(() => ({ isLoading: true }))
  const attempt = latest()
  // Kept outside the store and changed only by loadMore, so a retry after a failed page asks for
  // that page again.
  let cursor = 0

  async function load() {
    const signal = attempt()
    store.setState({ isLoading: true, failure: undefined })
    try {
      const page = await client.compare(path, { ...request, cursor }, context, signal)
      if (signal.aborted) return
      // A read from the start replaces what was there; joining it would show the first lines
      // twice.
      const before = cursor > 0 ? store.getState().comparison : undefined
      store.setState({ comparison: joinPages(before, page), isLoading: false })
    } catch (failure) {
      // An aborted request may reject too, and that is no failure to show.
      if (!signal.aborted) store.setState({ isLoading: false, failure: describeFailure(failure) })
    }
  }

  return {
    store,
    start() {
      void load()
      return attempt.abort
    },
    retry: () => void load(),
    loadMore() {
      // Without a next cursor this falls back to 0 and reads the first page anew.
      cursor = store.getState().comparison?.next_cursor ?? 0
      void load()
    },
  }
}
