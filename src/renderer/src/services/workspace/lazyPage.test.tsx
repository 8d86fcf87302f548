/*
 * Covers both ways `lazyPage` gets its page on screen: from what `preload` has already fetched, on
 * the very first render, and by repeated attempts while loading fails.
 */
import { act, render, screen } from '@testing-library/react'
import { expect, it, vi } from 'vitest'
import { lazyPage } from './lazyPage'

it('shows a page at once that was loaded before', async () => {
  const Greeting = lazyPage(async () => ({ name }: { name: string }) => <p>Hello {name}</p>)
  await Greeting.preload()
  render(<Greeting name="Maria" />)
  expect(screen.getByText('Hello Maria')).toBeDefined()
})

it('goes on trying until a page can be loaded, also when the first attempt after a reconnection fails', async () => {
  vi.useFakeTimers()
  vi.spyOn(console, 'error').mockReturnValue()
  const load = vi.fn(async () => () => <p>Hello</p>)
  // The first rejection meets the load on opening, the second the load after the reconnection; the
  // third call gets the page.
  load.mockRejectedValueOnce(new Error('Offline')).mockRejectedValueOnce(new Error('Still offline'))
  const Greeting = lazyPage(load)
  render(<Greeting />)
  await act(() => vi.advanceTimersByTimeAsync(0))
  expect(screen.getByText(/^This page could not be loaded/)).toBeDefined()
  // No timer moves here, so the second call comes from the event alone.
  await act(async () => void window.dispatchEvent(new Event('online')))
  expect(load).toHaveBeenCalledTimes(2)
  await act(() => vi.advanceTimersByTimeAsync(2000))
  expect(screen.getByText('Hello')).toBeDefined()
  vi.useRealTimers()
})
