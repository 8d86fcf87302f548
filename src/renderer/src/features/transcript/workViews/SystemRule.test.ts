/*
 * Checks which texts yield a label: at least two dashes on both sides, and more than dashes
 * between.
 */
import { expect, test } from 'vitest'
import { systemRuleLabel } from './SystemRule'

test.each([
  ['--- Conversation Compacted ---', 'Conversation Compacted'],
  [' --a-b--\n', 'a-b'],
  ['-- --', undefined],
  ['----', undefined],
  ['-- a', undefined],
  ['- a -', undefined],
])('%j parts a conversation as %j', (text, label) => expect(systemRuleLabel(text)).toBe(label))
