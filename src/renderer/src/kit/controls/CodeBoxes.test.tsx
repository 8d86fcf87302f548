/*
 * Types, pastes and presses keys in a six-box code field that accepts digits only, then compares
 * the joined boxes and the focused position. An empty box is written as `_`.
 */
import { fireEvent, render, screen } from '@testing-library/react'
import { useState } from 'react'
import { expect, it } from 'vitest'
import { CodeBoxes } from './CodeBoxes'

function Code({ initial = '' }: { initial?: string }) {
  // Fills up with empty texts: "1234" gives four digits and two empty boxes.
  const [value, setValue] = useState(Array.from({ length: 6 }, (_, index) => initial[index] ?? ''))
  return (
    <CodeBoxes
      label="Code"
      boxLabel={String}
      value={value}
      onChange={setValue}
      normalize={(text) => text.replace(/\D/g, '')}
    />
  )
}

const boxes = () => screen.getAllByRole<HTMLInputElement>('textbox')
const code = () =>
  boxes()
    .map((box) => box.value || '_')
    .join('')
const focused = () => document.activeElement?.getAttribute('aria-label')

function at(position: number) {
  const box = screen.getByRole<HTMLInputElement>('textbox', { name: String(position) })
  box.focus()
  return box
}

const paste = (text: string) => ({ clipboardData: { getData: () => text } })

it.each([
  ['12-3', '123___', '4'],
  ['Code: 1 2 3 4 5 6 7', '123456', '6'],
])('spreads the pasted %j over all boxes, whichever had the focus', (text, expected, focus) => {
  render(<Code initial="99999" />)
  // "12-3" becomes "123", so boxes 4 to 6 are emptied and box 4 gets the focus. Of seven digits
  // the last is dropped, and the focus stops at box 6.
  fireEvent.paste(at(3), paste(text))
  expect([code(), focused()]).toEqual([expected, focus])
})

it('takes a whole code that the browser fills into one box', () => {
  render(<Code />)
  fireEvent.change(at(1), { target: { value: '274816' } })
  expect(code()).toBe('274816')
})

it('replaces the character of a filled box, leaving the others alone', () => {
  render(<Code initial="274816" />)
  // Box 6 held "6"; taking that out of "63" leaves "3".
  fireEvent.change(at(6), { target: { value: '63' } })
  expect(code()).toBe('274813')
})

it('stays in a box that refused what was typed', () => {
  render(<Code />)
  // The dash normalizes to an empty text, which does not move the focus on.
  fireEvent.change(at(2), { target: { value: '-' } })
  expect([code(), focused()]).toEqual(['______', '2'])
})

it('steps back over an empty box with Backspace', () => {
  render(<Code initial="1234" />)
  // Box 5 is already empty, so Backspace clears box 4 and goes there.
  fireEvent.keyDown(at(5), { key: 'Backspace' })
  expect([code(), focused()]).toEqual(['123___', '4'])
  fireEvent.keyDown(at(1), { key: 'ArrowLeft' })
  expect(focused()).toBe('1')
})
