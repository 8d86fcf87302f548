/*
 * Checks what remains of a painted answer when a turn ends and the stored conversation takes over.
 * The cases call finishLiveTurn with a short transcript and a conversation built from bare ids,
 * then compare the texts, notifications or proposals of the result.
 */
import { expect, test } from 'vitest'
import type { ChatConversation } from '@renderer/services/loomwell/chatConversation'
import type { ChatMessage } from '../chatMessage'
import { finishLiveTurn } from './finishLiveTurn'

/**
 * Each stored text contains its id, so a comparison of texts shows whether a message was stored or
 * painted.
 */
const conversation = (...ids: string[]): ChatConversation => ({
  id: 'C',
  title: 'Plans',
  updated_at: '',
  messages: ids.map((id) => ({ id, role: 'assistant', content: `stored ${id}` })),
})
const OLDER: ChatMessage = { id: 'older', role: 'assistant', text: 'stored older' }
const PENDING: ChatMessage = { id: 'pending', role: 'assistant', text: 'painted' }
const SENT = {
  notificationId: 'N',
  recipientName: 'Ines',
  createdAt: '',
  scheduled: false,
  scheduledFor: null,
  body: '',
  priority: 'normal',
} as const

const textsOf = (messages: readonly ChatMessage[]) => messages.map(({ text }) => text)

test('the painted answer stays until the deployment has stored the one that it named', () => {
  const finish = (stored: ChatConversation, pending = PENDING) =>
    textsOf(
      finishLiveTurn([OLDER, pending], 'pending', stored, {
        expectedAssistantMessageId: 'answer',
        preservePendingAnswer: true,
      }),
    )
  // The turn named 'answer'. While the conversation lacks that id, the painted text stays; once it
  // is there, the stored text replaces it.
  expect(finish(conversation('older'))).toEqual(['stored older', 'painted'])
  expect(finish(conversation('older', 'answer'))).toEqual(['stored older', 'stored answer'])
  // A progress note is not an answer worth keeping, so the stored messages win even though
  // 'answer' is still absent.
  const blank = { ...PENDING, text: 'Searching in Loomwell...' }
  expect(finish(conversation('older'), blank)).toEqual(['stored older'])
})

test('a notification of the turn shows on its own answer only', () => {
  const pending = { ...PENDING, notificationSents: [SENT] }
  const finish = (...ids: string[]) =>
    finishLiveTurn([OLDER, pending], 'pending', conversation(...ids)).at(-1)?.notificationSents
  // 'answer' was not in the transcript before and so counts as new, while 'older' was there and
  // must not receive the notification.
  expect(finish('older', 'answer')).toEqual([SENT])
  expect(finish('older')).toBeUndefined() // The turn was cancelled.
})

test('the answer keeps the proposals that it asked a person to approve', () => {
  const pending = { ...PENDING, approvalProposalIds: ['P'] }
  const finished = finishLiveTurn([pending], 'pending', conversation('answer'))
  // The ids move from the message 'pending' to the stored 'answer', which doesn't hold them
  // itself.
  expect(finished).toMatchObject([{ id: 'answer', approvalProposalIds: ['P'] }])
})
