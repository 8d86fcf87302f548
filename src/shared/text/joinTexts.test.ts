import { expect, it } from 'vitest'
import { joinTexts } from './joinTexts'

it.each([
  ['somebody writes on', 'Ask', 'Ask Ines', 'Ask', 'Ask Ines'],
  ['a message comes back meanwhile', 'Ask', 'Ask Ines', 'Hello\n\nAsk', 'Hello\n\nAsk Ines'],
  ['one comes back into an empty field', '', 'A', 'Hello', 'Hello\n\nA'],
  ['one comes back in two windows', '', 'Hello', 'Hello and more', 'Hello and more'],
  ['what is carried on has arrived', 'Ask Ines.', 'Ask Ines. And Tomás.', '', ' And Tomás.'],
  ['what is corrected has arrived', 'Ask Inse.', 'Ask Ines.', '', 'Ask Ines.'],
  ['two find out what has arrived', 'One\n\nTwo\n\nThree', 'Two\n\nThree', 'Three', 'Three'],
  ['both remove a part', 'One two three', 'One', 'three', ''],
  ['both write in the same place', 'Ask him', 'Ask Ines', 'Ask Tomás', 'Ask Tomás\n\nInes'],
])('joins two changes when %s', (_, before, mine, theirs, joined) => {
  expect(joinTexts(before, mine, theirs)).toBe(joined)
})
