/*
 * Feeds answers to the run parsers and expects either an equal value back or an error with a given
 * message. The message matters: it tells whether the run itself was refused or the proposal answer
 * around it.
 */
import { expect, it } from 'vitest'
import { parseProposalDecisionResponse, parseRunList, parseRuns } from './answers'
import { run, uuid } from './testing/sampleRuns'

const PROJECTION = 'Invalid Agent Run projection.'
const PROPOSAL = 'Invalid Agent Run proposal response.'

const decided = (admission: unknown, decision = 'allow') => ({
  proposal_id: uuid(6),
  decision,
  admission,
})
const admitted = { status: 'admitted', run: run() }

// The last column is the expected error message, or null where the value must come back equal. An
// admitted run of null fails as a projection, because the admission's own check leaves `run` open
// and parseRun refuses it. An extra member such as `trace` fails one step earlier, as a proposal.
it.each<[string, (value: unknown) => unknown, unknown, string | null]>([
  ['an empty page of runs', parseRunList, { items: [], next_cursor: null }, null],
  ['a page with a total', parseRunList, { items: [], next_cursor: null, total: 0 }, PROJECTION],
  ['a page without a cursor', parseRunList, { items: [] }, PROJECTION],
  [
    'a page with one unsound run',
    parseRunList,
    { items: [run(), {}], next_cursor: '2' },
    PROJECTION,
  ],
  ['a conversation’s runs as a page', parseRuns, { items: [] }, PROJECTION],
  ['a denial', parseProposalDecisionResponse, decided(null, 'deny'), null],
  ['an admitted run', parseProposalDecisionResponse, decided(admitted), null],
  [
    'an admission without its run',
    parseProposalDecisionResponse,
    decided({ ...admitted, run: null }),
    PROJECTION,
  ],
  [
    'an admission that waits',
    parseProposalDecisionResponse,
    decided({ status: 'waiting_for_approval', run: null }),
    null,
  ],
  [
    'an admission with more to say',
    parseProposalDecisionResponse,
    decided({ ...admitted, trace: 'x' }),
    PROPOSAL,
  ],
  ['an approval', parseProposalDecisionResponse, decided(null, 'approve'), PROPOSAL],
])('judges %s', (_, parse, value, failure) => {
  if (failure) expect(() => parse(value)).toThrow(failure)
  else expect(parse(value)).toEqual(value)
})
