/*
 * Checks that a choice in ReviewForm is not taken right after the text it refers to has changed.
 */
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { ReviewForm } from './ReviewForm'

beforeEach(() => {
  // Just these two are faked, so the test decides when a delay is over, while other sources of
  // time stay real.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
})
afterEach(() => {
  // Unmounts while the timers are still faked, so that a timeout cleared on the way out goes to
  // the same clock that set it.
  cleanup()
  vi.useRealTimers()
})

it('takes no answer to a text that has taken the place of another just now', () => {
  const onChoose = vi.fn()
  const form = (output_message: string) => (
    <ReviewForm
      review={{
        workflow_run_id: 'run',
        node_id: 'approve',
        status: 'waiting_for_human',
        actionable: true,
        state_generation: 1,
        choices: [{ value: 'send', label: 'Send it' }],
        records: [{ wait_seq: 1, predecessor: { output_message } }],
      }}
      draft=""
      onDraftChange={() => {}}
      pendingChoice={null}
      isConfirmed
      isBusy={false}
      onChoose={onChoose}
    />
  )
  // Wrapped in act, so that state set by a timer is rendered before the next press.
  const pass = () => act(() => void vi.advanceTimersByTime(1000))
  const press = () => fireEvent.click(screen.getByRole('button', { name: 'Send it' }))

  const { rerender } = render(form('To fourteen people'))
  press()
  pass()
  // Same choice under the same key: the button stays mounted and only its subject changes. The
  // second passed already belongs to the old text.
  rerender(form('To everybody'))
  press()
  // Neither the press right after the first render nor the one right after the change has counted.
  expect(onChoose).not.toHaveBeenCalled()
  pass()
  press()
  expect(onChoose).toHaveBeenCalledExactlyOnceWith(expect.objectContaining({ value: 'send' }))
})
