/*
 * Tests reading a comparison in pages against a sample deployment, the wording of failures against
 * a client that always rejects, and the folding of changed line endings on lines made by hand.
 */
import { until } from '@renderer/kit/lib/until'
import { createComparisonClient } from '@renderer/services/loomwell/comparison/comparisonClient'
import type {
  ComparisonLine,
  ComparisonResult,
} from '@renderer/services/loomwell/comparison/comparisonResult'
import { LoomwellHttpError } from '@renderer/services/loomwell/transport'
import { connectAsPage, signInTo } from '@renderer/services/session/testing/signIn'
import { expect, it } from 'vitest'
import { startDeployment } from '@shared/testing/startDeployment'
import { createComparison, type Comparison } from './createComparison'
import { withoutNewlineOnlyChanges } from './newlineChanges'

const settled = async ({ store }: Comparison) => {
  // Loading is set before the first await of a read, so calling this right after start, loadMore
  // or retry waits for that read and does not return the state before it.
  await until(store, ({ isLoading }) => !isLoading)
  return store.getState()
}

it('reads a long comparison page by page, and goes on where a page failed', async () => {
  const deployment = await startDeployment()
  const { session } = signInTo(deployment)
  const node = deployment.data.knowledge.nodes.find(({ path }) => path.endsWith('Notes.md'))
  if (!node) throw new Error('The document is missing.')
  const before = node.revision
  // Long enough that the first page cannot hold it all, which the expectation on complete below
  // relies on.
  const text = Array.from({ length: 500 }, (_, index) => `${index}\n`).join('')
  deployment.data.knowledge.commit(node, text, { id: 'maria', label: 'Maria' })
  const client = createComparisonClient(session, connectAsPage(session))
  let isAway = false
  const comparison = createComparison(
    {
      // Fails on demand in the way fetch does without a network; otherwise the call goes through
      // to the deployment.
      compare: (...call) =>
        isAway ? Promise.reject(new TypeError('Failed to fetch')) : client.compare(...call),
    },
    {
      path: node.path,
      request: {
        node_id: node.id,
        scope: 'committed_change',
        from: { revision: before },
        to: { revision: node.revision },
      },
    },
  )
  comparison.start()
  const first = await settled(comparison)
  // The count is 500 although the page is not the last one: it speaks of the whole comparison, not
  // of the lines read so far.
  expect(first.comparison).toMatchObject({ complete: false, added: 500 })

  isAway = true
  comparison.loadMore()
  const failed = await settled(comparison)
  // The very same object, so a failed page neither drops nor rebuilds what was read before.
  expect(failed.comparison).toBe(first.comparison)
  expect(failed.failure).toEqual({ message: 'Server could not be reached', isUnavailable: false })

  isAway = false
  // Goes on from the cursor that loadMore has set. Starting over at 0 would replace the lines with
  // the first page and leave the comparison incomplete.
  comparison.retry()
  const { comparison: whole, failure } = await settled(comparison)
  expect([whole?.complete, failure]).toEqual([true, undefined])
  // The numbers from 0 to 499 in order show that the pages were joined without a gap or a repeated
  // line.
  expect(whole?.lines.filter(({ kind }) => kind === 'added').map((line) => line.text)).toEqual(
    Array.from({ length: 500 }, (_, index) => `${index}\n`),
  )
})

// Only 404 and 501 count as unavailable, which is what lets a fallback appear. A conflict gets
// words of its own, and a 500 passes on the message of the error.
it.each([
  [404, true, /^These exact changes are unavailable\./],
  [501, true, /^These exact changes are unavailable\./],
  [409, false, /^The Current document or path changed\./],
  [500, false, /^no$/],
])('says what an answer with status %i means', async (status, isUnavailable, message) => {
  const compare = () => Promise.reject(new LoomwellHttpError('no', undefined, status))
  const request = { node_id: 'n', scope: 'saved_states', from: { seq: 1 }, to: { seq: 2 } } as const
  const comparison = createComparison({ compare }, { path: 'a.md', request })
  comparison.start()
  const { failure } = await settled(comparison)
  expect(failure).toEqual({ isUnavailable, message: expect.stringMatching(message) })
})

/**
 * Numbers follow the kind: an added line has no old number, a removed one no new number, and a
 * context line has both, 3 and 4.
 */
const line = (kind: ComparisonLine['kind'], text: string, more = {}): ComparisonLine => ({
  kind,
  text,
  old_line: kind === 'added' ? null : 3,
  new_line: kind === 'removed' ? null : 4,
  hunk: 1,
  ...more,
})
const comparisonOf = (lines: ComparisonLine[], complete = true): ComparisonResult => ({
  node_id: 'n',
  scope: 'committed_change',
  precision: 'exact_saved_edit',
  from: { absent: true },
  to: { revision: 'b', current: true },
  content_type: 'markdown',
  added: 1,
  removed: 1,
  lines,
  complete,
  next_cursor: null,
})

// Folding needs a removed and an added line that are whole, in the same hunk, and different in
// nothing but their ending. Each of the last four cases breaks one of these conditions.
it.each<[what: string, removed: ComparisonLine, added: ComparisonLine, isFolded: boolean]>([
  ['a new last line feed', line('removed', 'a'), line('added', 'a\n'), true],
  ['another kind of line ending', line('removed', 'a\r\n'), line('added', 'a\n'), true],
  ['the same text twice', line('removed', 'a\n'), line('added', 'a\n'), false],
  ['another text', line('removed', 'a'), line('added', 'b\n'), false],
  ['another place', line('removed', 'a'), line('added', 'a\n', { hunk: 2 }), false],
  ['half a line', line('removed', 'a', { continued_after: true }), line('added', 'a\n'), false],
])('sees %s for what it is', (_, removed, added, isFolded) => {
  // One line on each side, matching the counts of 1 and 1. A fold leaves 0 and 0 and a single
  // context line with old number 3 and new number 4.
  const comparison = comparisonOf([removed, added])
  expect(withoutNewlineOnlyChanges(comparison)).toEqual(
    isFolded
      ? { ...comparison, added: 0, removed: 0, lines: [line('context', 'a\n')] }
      : comparison,
  )
  // The same pair in an incomplete comparison stays as it is, even where it would fold otherwise.
  const page = comparisonOf([removed, added], false)
  expect(withoutNewlineOnlyChanges(page)).toBe(page)
})
