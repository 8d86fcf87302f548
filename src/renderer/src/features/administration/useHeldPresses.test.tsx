/*
 * Checks that a click made during the wait is withheld and then replayed once, and that later
 * clicks pass straight through.
 */
import { act, fireEvent, render, screen } from '@testing-library/react'
import { expect, it, vi } from 'vitest'
import { useHeldPresses } from './useHeldPresses'

function Section({ isWaiting, onSave }: { isWaiting: boolean; onSave(): void }) {
  // Attached in the capture phase, because it must stop the click before the button's own onClick
  // runs.
  const holdPress = useHeldPresses(isWaiting)
  return (
    <div onClickCapture={holdPress}>
      <button onClick={onSave}>Save</button>
    </div>
  )
}

it('presses what was pressed while the rights were read, once they are known', () => {
  const onSave = vi.fn()
  const { rerender } = render(<Section isWaiting onSave={onSave} />)
  fireEvent.click(screen.getByText('Save'))
  // Replaces the first press instead of queuing behind it.
  fireEvent.click(screen.getByText('Save'))
  expect(onSave).not.toHaveBeenCalled()
  act(() => rerender(<Section isWaiting={false} onSave={onSave} />))
  expect(onSave).toHaveBeenCalledTimes(1)
  fireEvent.click(screen.getByText('Save'))
  expect(onSave).toHaveBeenCalledTimes(2)
})
