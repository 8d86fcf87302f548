/*
 * Covers the copy button's feedback, with fake timers driving the reset and a spied clipboard that
 * either accepts or refuses the text.
 */
import { act, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { CopyButton } from './CopyButton'

beforeEach(() => vi.useFakeTimers())
afterEach(() => {
  vi.useRealTimers()
})

/**
 * The async `act` lets the clipboard promise settle, so the new label is rendered before the next
 * step.
 */
const press = (name: string) =>
  act(async () => fireEvent.click(screen.getByRole('button', { name })))
const wait = (ms: number) => act(() => vi.advanceTimersByTime(ms))

it('says for a moment after the last press that it has copied', async () => {
  const write = vi.spyOn(navigator.clipboard, 'writeText').mockResolvedValue()
  render(<CopyButton label="Copy message" text={() => 'Hello'} />)
  await press('Copy message')
  wait(1000)
  await press('Copied')
  // By now 2000 ms have passed since the first press but only 1000 since the second, so the name
  // stays only if that press restarted the 1500 ms.
  wait(1000)
  expect(write.mock.calls).toEqual([['Hello'], ['Hello']])
  expect(screen.queryByRole('button', { name: 'Copied' })).toBeTruthy()
  wait(500)
  expect(screen.queryByRole('button', { name: 'Copy message' })).toBeTruthy()
})

it('claims nothing when the clipboard refuses', async () => {
  vi.spyOn(navigator.clipboard, 'writeText').mockRejectedValue(new Error('refused'))
  render(<CopyButton text="Hello" />)
  await press('Copy')
  expect(screen.queryByRole('button', { name: 'Copy' })).toBeTruthy()
})
