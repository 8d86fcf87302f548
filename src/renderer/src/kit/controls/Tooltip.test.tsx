/*
 * Checks which released keys make a focused control explain itself, and that Escape leaves no
 * tooltip.
 */
import { fireEvent, render, screen } from '@testing-library/react'
import { expect, it } from 'vitest'
import { Tooltip } from './Tooltip'

it.each([
  ['Tab', 1],
  ['ArrowRight', 1],
  // It opened a dialog that took the focus by itself.
  ['Enter', 0],
])('after %s it explains %i control', (key, count) => {
  render(
    <Tooltip text="Close the list">
      <button>Close</button>
    </Tooltip>,
  )
  const button = screen.getByRole('button')
  // The focus comes before the key is released, as when a key pressed elsewhere has brought it
  // here.
  button.focus()
  fireEvent.keyUp(button, { key })
  expect(screen.queryAllByRole('tooltip')).toHaveLength(count)
  fireEvent.keyDown(button, { key: 'Escape' })
  fireEvent.keyUp(button, { key: 'Escape' })
  expect(screen.queryByRole('tooltip')).toBeNull()
})
