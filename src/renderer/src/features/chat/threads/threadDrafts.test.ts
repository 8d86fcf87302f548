import { expect, it } from 'vitest'
import { createDrafts } from '@renderer/services/drafts/createDrafts'
import { createChatThread } from './chatThread'
import { keepDraft } from './threadDrafts'

it('keeps what another window has written in a chat before the one that has begun it heard of it', () => {
  const drafts = createDrafts()
  drafts.write('conversation:1', 'And tomorrow?')
  const begun = createChatThread({ key: 'local:1', draft: 'Thank you!' })
  keepDraft(drafts, undefined, begun)
  keepDraft(drafts, begun, { ...begun, conversationId: '1' })
  expect(drafts.textOf('conversation:1')).toBe('And tomorrow?\n\nThank you!')
  expect(drafts.textOf('local:1')).toBe('')
})
