/*
 * Follows a crowd of sixty notices through the drawn Toaster, with a real store on a test clock:
 * first folded, then open, then cleared.
 */
import { act, fireEvent, render, screen } from '@testing-library/react'
import { createTestClock } from '@shared/testing/testClock'
import { expect, it } from 'vitest'
import { Toaster } from './Toaster'
import { createToastStore } from './toastStore'

it('leaves room for the page, with what failed or runs before what is done', async () => {
  const clock = createTestClock()
  const store = createToastStore(clock)
  render(<Toaster store={store} />)
  const shown = () => screen.queryAllByRole('status').map(({ textContent }) => textContent)
  const press = (name: string) => fireEvent.click(screen.getByRole('button', { name }))
  act(() => {
    store.error('Refused')
    store.loading('Uploading')
    for (let number = 1; number <= 58; number += 1) store.success(`Saved ${number}`)
  })
  // Of 60 notices, the newest and the two heaviest have a row, in their order of arrival; 57 are
  // left to count.
  expect(shown()).toEqual(['Refused', 'Uploading', 'Saved 58'])
  screen.getByText('57 more notifications')

  press('Show all')
  // Far beyond the default 4000 ms, yet none leaves while the list is open.
  await act(() => clock.advance(60_000))
  expect(shown()).toHaveLength(60)
  press('Show fewer')
  press('Dismiss these notifications')
  expect(shown()).toEqual(['Refused', 'Uploading', 'Saved 58'])
  // Folding the list gave the timers their whole time again. The loading notice has none.
  await act(() => clock.advance(4000))
  expect(shown()).toEqual(['Uploading'])
})
