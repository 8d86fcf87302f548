/*
 * Tests how a text that has arrived is cut out of a draft: first withoutSent alone on plain
 * strings, then takeFromDraft on a store of drafts, with files, a moved draft and the order of its
 * changes.
 */
import { expect, it } from 'vitest'
import { createDrafts } from './createDrafts'
import { holdsSent, keepSent, sentFrom, takeFromDraft, withoutSent } from './sentMessages'

// Columns are the sent text, the draft and what stays. 'Hellos' stays whole because a letter
// follows the match, 'Please Ask Ines.' because no blank line stands before it.
it.each([
  ['Hello', 'Hello', ''],
  ['Hello', 'Hello\n\nAnd one more thing', 'And one more thing'],
  ['Hello', 'Hello there', 'there'],
  ['Hello', 'Hello, is anybody there?', 'is anybody there?'],
  ['Hello', 'Hellos', 'Hellos'],
  ['Hello', '', ''],
  ['Ask Ines.', 'First of all:\n\nAsk Ines. And Tomás.', 'First of all:\n\nAnd Tomás.'],
  ['Ask Ines.', 'Please\n\nAsk Ines.', 'Please'],
  ['Ask Ines.', 'Please Ask Ines.', 'Please Ask Ines.'],
])('without %j, which has arrived, %j is %j', (sent, draft, left) => {
  expect(withoutSent(draft, sent)).toBe(left)
})

it('takes what has arrived out of the draft that another window has moved it to', () => {
  const drafts = createDrafts()
  const message = { key: 'm1', text: 'Ask Ines.', files: 'Offer\nPrices', sentAtMs: 0 }
  drafts.write('conversation:1', 'Ask Ines.\n\nAnd Tomás.')
  drafts.write('files:conversation:1', 'Offer\nPrices\n\nPlug')
  keepSent(drafts, 'conversation:1', message)
  // The chat given here is only a fallback: the kept record names 'conversation:1', and that draft
  // is changed.
  takeFromDraft(drafts, 'local:1', message)
  expect(drafts.textOf('conversation:1')).toBe('And Tomás.')
  expect(drafts.textOf('files:conversation:1')).toBe('Plug')
  expect(sentFrom(drafts.store.getState().texts, 'conversation:1')).toEqual([])
})

it('remembers what was sent as long as a draft says it', () => {
  const drafts = createDrafts()
  const message = { key: 'm1', text: 'Ask Ines.', sentAtMs: 0 }
  drafts.write('new', 'Ask Ines. Or Tomás.')
  keepSent(drafts, 'new', message)
  const unknown: string[] = []
  // Runs at each change of the store, and notes any state in which the draft still says the text
  // but its record is gone. Forgetting the record before cutting the text would leave one.
  drafts.store.subscribe(({ texts }) => {
    const text = texts.get('new') ?? ''
    if (holdsSent(text, message.text) && sentFrom(texts, 'new').length === 0) unknown.push(text)
  })
  takeFromDraft(drafts, 'new', message)
  expect([drafts.textOf('new'), unknown]).toEqual(['Or Tomás.', []])
})
