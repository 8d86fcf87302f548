/*
 * Checks what `keepDraft` writes into the drafts when a thread's conversation becomes known.
 * Drafts lie under the conversation's key once there is one, and under the thread's local key
 * before that.
 */
import { expect, it } from 'vitest'
import { createDrafts } from '@renderer/services/drafts/createDrafts'
import { sentFrom } from '@renderer/services/drafts/sentMessages'
import { createChatThread } from './chatThread'
import { keepDraft } from './threadDrafts'

it('keeps what another window has written in a chat before the one that has begun it heard of it', () => {
  const drafts = createDrafts()
  drafts.write('conversation:1', 'And tomorrow?')
  const begun = createChatThread({ key: 'local:1', draft: 'Thank you!' })
  keepDraft(drafts, undefined, begun)
  // The id changes the draft key from `local:1` to `conversation:1`, so the text is joined to what
  // lies there and the former key is emptied.
  keepDraft(drafts, begun, { ...begun, conversationId: '1' })
  expect(drafts.textOf('conversation:1')).toBe('And tomorrow?\n\nThank you!')
  expect(drafts.textOf('local:1')).toBe('')
})

it('remembers that a message was to begin a chat, also where another one has begun it', () => {
  const drafts = createDrafts()
  const sent = { text: 'Ask Ines.', sentAtMs: 1 }
  const question = { ...sent, kind: 'sent', id: 'k', role: 'user', isAccepted: false } as const
  const messages = [{ ...question, isFirst: true }]
  keepDraft(drafts, undefined, createChatThread({ key: 'local:1', conversationId: '1', messages }))
  // The record has no `after`, which marks a message that was to begin a chat.
  expect(sentFrom(drafts.store.getState().texts, 'conversation:1')).toEqual([{ ...sent, key: 'k' }])
})
