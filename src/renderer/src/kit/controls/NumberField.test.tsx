/*
 * Tests `NumberField` inside a parent that hands each number it gets back as `value`.
 */
import { fireEvent, render, screen } from '@testing-library/react'
import { useState } from 'react'
import { expect, it } from 'vitest'
import { NumberField } from './NumberField'

it('can be emptied and typed anew, and only takes numbers within its bounds', () => {
  const taken: number[] = []
  function Searches() {
    const [value, setValue] = useState(5)
    const take = (next: number) => {
      taken.push(next)
      setValue(next)
    }
    return <NumberField label="Searches" min={1} max={20} value={value} onChange={take} />
  }
  render(<Searches />)
  const field = screen.getByLabelText<HTMLInputElement>('Searches')
  // Every text stays in view, but only 1 and 12 are passed on: an empty text counts as NaN, 123 is
  // above 20 and 1.5 isn't whole.
  for (const value of ['', '1', '12', '123', '1.5']) {
    fireEvent.change(field, { target: { value } })
    expect(field.value).toBe(value)
  }
  fireEvent.blur(field)
  expect(taken).toEqual([1, 12])
  expect(field.value).toBe('12')
})
