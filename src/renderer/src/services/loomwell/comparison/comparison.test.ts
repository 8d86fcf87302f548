/*
 * Tests the comparison client and its parser at two levels. One test signs in to a test deployment
 * and compares a real document over the page's transport. The others feed hand-made answers to the
 * parser or replace the transport by a function, which lets them break one member at a time.
 * `answer` and `line` build sound data that each case changes.
 */
import type { JsonRecord } from '@shared/json/records'
import { testSession } from '@shared/testing/testSession'
import { expect, it } from 'vitest'
import { startDeployment } from '@shared/testing/startDeployment'
import { connectAsPage, signInTo } from '../../session/testing/signIn'
import { createComparisonClient, type ComparisonRequest } from './comparisonClient'
import { parseComparisonResult } from './comparisonResult'

const DOCUMENT = 'engineering/Notes/Supplier call.md'

it('compares the document of today with none at all', async () => {
  const deployment = await startDeployment()
  const { session } = signInTo(deployment)
  const node = deployment.data.knowledge.nodes.find(({ path }) => path === DOCUMENT)
  const client = createComparisonClient(session, connectAsPage(session))
  const result = await client.compare(
    DOCUMENT,
    {
      node_id: node?.id ?? '',
      scope: 'committed_change',
      from: { absent: true },
      to: { revision: node?.revision ?? '', current: true },
    },
    { companyWide: true },
  )
  expect(result).toMatchObject({ from: { absent: true }, to: { current: true }, removed: 0 })
  expect(result.lines[0]).toMatchObject({ kind: 'added', new_line: 1, old_line: null })
})

/**
 * The changes come last, so a case can replace a default or add a member that does not belong.
 */
const line = (changes: JsonRecord = {}): JsonRecord => ({
  kind: 'context',
  text: 'A',
  old_line: null,
  new_line: 1,
  hunk: 0,
  ...changes,
})
const answer = (changes: JsonRecord = {}): JsonRecord => ({
  node_id: 'n',
  scope: 'saved_states',
  precision: 'retained_state_range',
  from: { revision: 'a', current: false, seq: 1 },
  to: { revision: 'b', current: true },
  content_type: 'markdown',
  added: 0,
  removed: 0,
  lines: [line()],
  complete: true,
  next_cursor: null,
  ...changes,
})

// The last column tells whether the answer should come back whole or be refused as undefined.
it.each<[what: string, changes: JsonRecord, isSound: boolean]>([
  ['no earlier state', { from: { absent: true } }, true],
  ['a state that is neither there nor absent', { from: { absent: false } }, false],
  ['a saved version 0', { from: { revision: 'a', current: false, seq: 0 } }, false],
  ['an unknown scope', { scope: 'everything' }, false],
  ['a line 0', { lines: [line(), line({ old_line: 0 })] }, false],
  ['marked parts', { lines: [line({ segments: [{ text: 'A', changed: true }] })] }, true],
  ['parts that are null', { lines: [line({ segments: null })] }, false],
  ['a part without its text', { lines: [line({ segments: [{ changed: true }] })] }, false],
  ['no cursor', { next_cursor: undefined }, false],
])('judges a comparison with %s', (_, changes, isSound) => {
  const parsed = parseComparisonResult(answer(changes))
  // `toEqual` passes over undefined members, which matters because the parser gives a line without
  // parts `segments: undefined`.
  expect(parsed).toEqual(isSound ? answer(changes) : undefined)
})

it('leaves out what nobody agreed on', () => {
  const marked = { text: 'A', changed: true }
  // Puts a stray member at each depth: the answer, an endpoint, a line and a part of a line.
  const extra = answer({
    trace: 'x',
    from: { absent: true, trace: 'x' },
    lines: [line({ trace: 'x', segments: [{ ...marked, trace: 'x' }] })],
  })
  const agreed = answer({ from: { absent: true }, lines: [line({ segments: [marked] })] })
  expect(parseComparisonResult(extra)).toEqual(agreed)
})

it('takes the answer that came while the token was renewed', async () => {
  const session = testSession('https://a.example/v1')
  const request: ComparisonRequest = {
    node_id: 'n',
    scope: 'saved_states',
    from: { seq: 1 },
    to: { seq: 2 },
  }
  // Renews the token while the request is under way. The answer must still count, as the client
  // looks at the token just once, before sending.
  const client = createComparisonClient(session, {
    fetchLoomwellJson: async () => {
      session.renewToken()
      return answer()
    },
  })
  expect(await client.compare('a.md', request)).toEqual(answer())
  await expect(client.compare('/a.md', request)).rejects.toMatchObject({ code: 'invalid_path' })
  // The transport would fail with 'sent', so the expected message proves that nothing was
  // requested without a token.
  const signedOut = createComparisonClient(
    { accessToken: () => '' },
    { fetchLoomwellJson: () => Promise.reject(new Error('sent')) },
  )
  await expect(signedOut.compare('a.md', request)).rejects.toThrow('Not authenticated.')
})
