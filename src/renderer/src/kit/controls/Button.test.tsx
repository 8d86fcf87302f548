import { fireEvent, render, screen } from '@testing-library/react'
import { expect, it, vi } from 'vitest'
import { Button } from './Button'

it.each(['loading', 'waiting'])('keeps the focus while %s, and cannot be pressed', (state) => {
  const submit = vi.fn((event: React.FormEvent) => event.preventDefault())
  const press = vi.fn()
  const form = (isOff: boolean) => (
    <form onSubmit={submit}>
      <Button type="submit" {...{ [state]: isOff }} disabled={isOff} onClick={press}>
        Save
      </Button>
    </form>
  )
  const { rerender } = render(form(false))
  const button = screen.getByRole('button')
  button.focus()
  fireEvent.click(button)
  rerender(form(true))
  fireEvent.click(button)
  expect(document.activeElement).toBe(button)
  expect([press.mock.calls.length, submit.mock.calls.length]).toEqual([1, 1])
})
