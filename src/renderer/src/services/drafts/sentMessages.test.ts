import { expect, it } from 'vitest'
import { withoutSent } from './sentMessages'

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
