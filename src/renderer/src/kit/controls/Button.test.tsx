/*
 * Puts a focused submit button into each state that blocks it, and checks that it keeps the focus,
 * ignores presses and shows its reason, if it has one.
 */
import { fireEvent, render, screen } from '@testing-library/react'
import { expect, it, vi } from 'vitest'
import { Button } from './Button'
import { Tooltips } from './Tooltips'

it.each([
  { loading: true },
  { waiting: true },
  { disabled: 'Type a name first.' },
  { disabled: 'Type a name first.', waiting: true },
])('keeps the focus, cannot be pressed, and says why: %o', (state) => {
  const submit = vi.fn((event: React.FormEvent) => event.preventDefault())
  const press = vi.fn()
  const form = (off?: typeof state) => (
    <form onSubmit={submit}>
      <Button type="submit" onClick={press} {...off}>
        Save
      </Button>
      <Tooltips />
    </form>
  )
  const { rerender } = render(form())
  const button = screen.getByRole('button')
  button.focus()
  fireEvent.click(button)
  rerender(form(state))
  fireEvent.click(button)
  expect(document.activeElement).toBe(button)
  // Both counts come from the click before the state applied; the second click must add nothing.
  expect([press.mock.calls.length, submit.mock.calls.length]).toEqual([1, 1])
  // Without a reason both sides are undefined, so this also proves that no tooltip appears.
  expect(screen.queryByRole('tooltip')?.textContent).toBe(state.disabled)
})
