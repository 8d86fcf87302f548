/*
 * Checks isDoubtful while the question about a sent message is still open.
 */
import { expect, it } from 'vitest'
import { createDrafts } from './createDrafts'
import { createReturnedMessages } from './returnedMessages'
import { forgetSent, keepSent } from './sentMessages'

it('doubts a text until this window knows what became of it, although another one has found out', () => {
  const drafts = createDrafts({})
  const message = { key: 'k', text: 'Ask Ines.', sentAtMs: 0 }
  keepSent(drafts, 'new', message)
  drafts.write('new', 'Ask Ines. Or Tomás.')
  const returned = createReturnedMessages(drafts)
  const chat = { draft: 'new', stored: [], isUnderWay: () => false }
  // This promise never settles, so 'k' stays among the keys being sought until the test ends.
  returned.settle(chat, () => new Promise(() => {}))
  forgetSent(drafts, message)
  expect(returned.isDoubtful('new', 'Ask Ines. Or Tomás.')).toBe(true)
  // Does not contain 'Ask Ines.' at all, so no sent message can make it doubtful.
  expect(returned.isDoubtful('new', 'Ask Tomás.')).toBe(false)
})
