/*
 * Checks what remains of a draft once the question that its conversation already stores is cut
 * from the front.
 */
import { expect, it } from 'vitest'
import { conversationMessagesForUi } from '@renderer/features/transcript'
import { withoutTaken } from './unacceptedText'

// 'Hello there' stays whole: longer drafts are cut only where a blank line follows the stored
// question.
it.each([
  ['Hello', ''],
  ['Hello\n\nAnd one more thing', 'And one more thing'],
  ['Hello there', 'Hello there'],
  ['', ''],
])('leaves of the draft %j what the conversation does not have: %j', (draft, left) => {
  const messages = [{ id: '1', role: 'user' as const, content: 'Hello' }]
  const stored = conversationMessagesForUi({ id: 'c', title: '', updated_at: '', messages })
  expect(withoutTaken(draft, stored)).toBe(left)
})
