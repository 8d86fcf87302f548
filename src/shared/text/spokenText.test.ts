import { expect, it } from 'vitest'
import { spokenText } from './spokenText'

it.each([
  ['Done. **Lunch** is [here](https://a.example).', 'Done. Lunch is here.'],
  ['## Today\n\n\n\n- one\n- `two`\n1. three', 'Today\n\none\ntwo\nthree'],
  ['| a | b |\n> ![Map](x.png)', 'a b\nMap'],
  ['Look:\n```js\n**no**', 'Look:'],
])('reads %j as %j', (markdown, text) => {
  expect(spokenText(markdown)).toBe(text)
})
