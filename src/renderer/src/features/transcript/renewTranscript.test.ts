/*
 * Checks how a shown transcript is merged with the stored conversation: which objects survive,
 * where unarrived questions go, and what a running turn hands to its stored answer. Ids are built
 * from the texts, so equal texts give equal stored ids, while a sent question has an id of its
 * own.
 */
import { expect, test } from 'vitest'
import type { ChatMessage, StoredMessage } from './chatMessage'
import { conversationMessagesForUi } from './conversationMessages'
import { liveAnswer } from './liveTurn/liveAnswer'
import { createLiveTurnState } from './liveTurn/liveTurnState'
import { renewTranscript } from './renewTranscript'

/** Messages as the deployment has them: questions end with a question mark. */
const stored = (...texts: string[]): StoredMessage[] =>
  conversationMessagesForUi({
    id: 'C',
    title: 'Plans',
    updated_at: '',
    messages: texts.map((content) => ({
      id: `stored ${content}`,
      role: content.endsWith('?') ? 'user' : 'assistant',
      content,
      attachments: [],
    })),
  })

const sent = (text: string, isAccepted = false): ChatMessage => ({
  kind: 'sent',
  id: `sent ${text}`,
  role: 'user',
  text,
  sentAtMs: 0,
  isAccepted,
})

/**
 * A fresh live answer; `more` overrides its fields, such as the state or the outcomes it knows.
 */
const live = (id = 'live', more: object = {}) => ({
  ...liveAnswer(createLiveTurnState({ answerId: id, scene: 'portfolio', startedAtMs: 0 })),
  ...more,
})
/**
 * A failed answer stays just when the question before it is kept.
 */
const FAILED = live('failed', { state: 'failed' })
/**
 * Stored messages show as their bare text, while sent ones keep the prefix "sent ", which tells
 * the two apart in the expected lists.
 */
const idsOf = (messages: readonly ChatMessage[]) =>
  messages.map(({ id }) => id.replace('stored ', ''))

test('messages that say the same stay the same objects', () => {
  const shown = stored('Why?', 'So.')
  const renewed = renewTranscript(shown, stored('Why?', 'So.', 'And?'))
  expect(renewed[0]).toBe(shown[0])
  expect(renewed[1]).toBe(shown[1])
  expect(idsOf(renewed)).toEqual(['Why?', 'So.', 'And?'])
})

// A question has arrived when its text is among the stored questions whose ids were not shown
// before. That is why an older "Lost?" does not count as the new one.
test.each<[string, ChatMessage[], string[], string[]]>([
  [
    'keeps its place, with the reason',
    [...stored('Why?', 'So.'), sent('Lost?'), FAILED],
    ['Why?', 'So.', 'Later?'],
    ['Why?', 'So.', 'sent Lost?', 'failed', 'Later?'],
  ],
  ['is shown once it has arrived', [sent('Lost?'), FAILED], ['Lost?'], ['Lost?']],
  [
    'is not taken for an older one that says the same',
    [...stored('Lost?', 'So.'), sent('Lost?')],
    ['Lost?', 'So.'],
    ['Lost?', 'So.', 'sent Lost?'],
  ],
])('a question that never arrived %s', (_what, shown, conversation, left) => {
  expect(idsOf(renewTranscript(shown, stored(...conversation)))).toEqual(left)
})

// The question just before the followed answer belongs to its turn, so both go to the end
// together.
test('the turn that is still followed stays at the end, or in the place of the answer that it renews', () => {
  const answer = live()
  const shown = [...stored('Why?', 'So.'), sent('And?', true), answer]
  expect(idsOf(renewTranscript(shown, stored('Why?', 'So.'), answer))).toEqual([
    'Why?',
    'So.',
    'sent And?',
    'live',
  ])
  // The stored "And?" now stands for the sent one, which must not appear twice.
  expect(idsOf(renewTranscript(shown, stored('Why?', 'So.', 'And?'), answer)).slice(2)).toEqual([
    'And?',
    'live',
  ])
  // The live answer has the id of the stored "So." and so takes its place instead of being
  // appended.
  const again = live('stored So.')
  expect(renewTranscript([...stored('Why?'), again], stored('Why?', 'So.'), again)[1]).toBe(again)
})

const SENT = {
  notificationId: 'N',
  recipientName: 'Ines',
  createdAt: '',
  scheduled: false,
  scheduledFor: null,
  body: '',
  priority: 'normal',
} as const

// "Done." receives the outcomes because it is the assistant message whose id was not shown before.
test('what only the running turn knew goes to its own answer, and stays there', () => {
  const known = { notificationSents: [SENT], approvalProposalIds: ['P'] }
  const shown = [...stored('Why?', 'So.'), live('live', known)]
  const finished = renewTranscript(shown, stored('Why?', 'So.', 'Done.'))
  expect(finished[2]).toMatchObject(known)
  expect(finished[1]).toBe(shown[1])
  // The live answer is gone by now, so the outcomes come from the stored message held before, and
  // equal content keeps the same object.
  expect(renewTranscript(finished, stored('Why?', 'So.', 'Done.'))[2]).toBe(finished[2])
  // The turn was cancelled and left no answer.
  expect(renewTranscript(shown, stored('Why?', 'So.'))).toEqual(shown.slice(0, 2))
})
