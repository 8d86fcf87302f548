/*
 * Runs `Tooltips` on a real document, once with a plain `title` under the pointer and once with a
 * `Tooltip` reached by keyboard.
 */
import { act, fireEvent, render, screen } from '@testing-library/react'
import { expect, it, vi } from 'vitest'
import { Tooltip } from './Tooltip'
import { Tooltips } from './Tooltips'

it('shows the title of what the pointer rests on in place of the browser, and gives it back', async () => {
  render(
    <>
      <button title="Close" />
      <p>Text</p>
      <Tooltips />
    </>,
  )
  const button = screen.getByRole('button', { name: 'Close' })
  fireEvent.pointerOver(button)
  expect((await screen.findByRole('tooltip')).textContent).toBe('Close')
  // An empty `title` keeps the browser's own tooltip away; the button has no text, so `aria-label`
  // carries its name meanwhile.
  expect(button.title).toBe('')
  expect(screen.getByRole('button', { name: 'Close' })).toBe(button)
  fireEvent.pointerOver(screen.getByText('Text'))
  expect(screen.queryByRole('tooltip')).toBeNull()
  expect(button.outerHTML).toBe('<button title="Close"></button>')
})

it.each([
  ['Tab', 1],
  ['ArrowRight', 1],
  // It opened a dialog that took the focus by itself.
  ['Enter', 0],
])('after %s it explains %i control', (key, count) => {
  // Only these two are faked, as the delay before a tooltip needs no more.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  render(
    <>
      <Tooltip text="Close the list">
        <button>Close</button>
      </Tooltip>
      <Tooltips />
    </>,
  )
  const button = screen.getByRole('button')
  act(() => {
    button.focus()
    fireEvent.keyUp(button, { key })
    // Ends the delay at once. After Enter no timer was started, so there is nothing to run and the
    // count stays 0.
    vi.runAllTimers()
  })
  expect(screen.queryAllByRole('tooltip')).toHaveLength(count)
  fireEvent.keyDown(button, { key: 'Escape' })
  fireEvent.keyUp(button, { key: 'Escape' })
  expect(screen.queryByRole('tooltip')).toBeNull()
  vi.useRealTimers()
})
