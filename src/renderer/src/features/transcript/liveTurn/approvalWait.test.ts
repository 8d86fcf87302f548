/*
 * Feeds approval events through the projector and checks the state and note that the message shows
 * after each. The project helper folds a list of events into one message, as a running turn would,
 * and also returns the proposal ids that were collected. The last test covers the other entry,
 * where a status alone decides what a running turn shows.
 */
import { expect, test } from 'vitest'
import type { ChatStreamEventMeta } from '@renderer/services/chatStream'
import type { ChatMessage } from '../chatMessage'
import { createApprovalEventProjector, projectActiveTurnWait } from './approvalWait'

const PENDING: ChatMessage = { id: 'pending', role: 'assistant', text: '', state: 'working' }
const FOR_A_PERSON = 'waiting: Waiting for approval...'
const FOR_THE_REVIEWER = 'working: Reviewing action...'

type Event = [
  proposal: string,
  approvalState?: ChatStreamEventMeta['approvalState'],
  turnSeq?: number,
  turnId?: string,
]

/** The message after each event, as "state: note". */
function project(events: Event[], message = PENDING) {
  // One projector serves the whole list, because it remembers the proposals and sequence numbers
  // of earlier events.
  const projector = createApprovalEventProjector()
  const shown: string[] = []
  // An event without a number gets null, which the projector treats as unnumbered, not as sequence
  // zero.
  for (const [proposal, approvalState, turnSeq = null, turnId = 'T'] of events) {
    const meta = { turnId, turnSeq, approvalState } as ChatStreamEventMeta
    message = projector(proposal, meta)(message)
    shown.push([message.state, message.statusNote].filter(Boolean).join(': '))
  }
  return { shown, ids: message.approvalProposalIds }
}

// In the first case P waits for a person and hides the review of Q. Once P is executing, the
// review shows; when Q has succeeded, no note is left. In the second, sequence 5 and the
// unnumbered event both come after 7 and change nothing.
test.each<[string, Event[], string[]]>([
  [
    'waits for a person first, then for the reviewer',
    [
      ['P', 'pending_human', 1],
      ['Q', 'pending_auto_review', 2],
      ['P', 'executing', 3],
      ['Q', 'succeeded', 4],
    ],
    [FOR_A_PERSON, FOR_A_PERSON, FOR_THE_REVIEWER, 'working'],
  ],
  [
    'ignores what an event overtook',
    [['P', 'executing', 7], ['P', 'pending_human', 5], ['P']],
    ['working', 'working', 'working'],
  ],
  ['takes an unknown state for a wait', [['P']], [FOR_A_PERSON]],
  ['ignores other turns', [['P'], ['P', 'executing', 9, 'other']], [FOR_A_PERSON, FOR_A_PERSON]],
])('a turn %s', (_what, events, shown) => expect(project(events).shown).toEqual(shown))

test('a turn that waits for something else, or has ended, keeps saying so', () => {
  const waiting: ChatMessage = {
    ...PENDING,
    state: 'waiting',
    statusNote: 'Waiting for sub-agents...',
  }
  // P comes twice but is listed once, and the ids are collected even though the other wait keeps
  // its note.
  expect(project([['P'], ['P'], ['Q']], waiting)).toEqual({
    shown: Array(3).fill('waiting: Waiting for sub-agents...'),
    ids: ['P', 'Q'],
  })
  // For an ended turn the message comes back untouched, so not even the proposal id is added.
  const ended: ChatMessage = { ...PENDING, completionStatus: 'stopped' }
  expect(project([['P']], ended).ids).toBeUndefined()
})

test.each([
  ['awaiting_approval', 'waiting', 'Waiting for approval...'],
  ['awaiting_local_tool', 'waiting', 'Waiting for local command...'],
  ['delegation_wait', 'waiting', 'Waiting for sub-agents...'],
  ['running', 'working', undefined],
])('a running turn with the status %s shows at once what it waits for', (status, state, note) => {
  expect(projectActiveTurnWait(PENDING, status)).toMatchObject({ state, statusNote: note })
})
