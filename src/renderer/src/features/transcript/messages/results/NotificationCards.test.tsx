/*
 * Exercises the sent notification cards through the rendered deck, with a fake connection whose
 * one command is a mock. The clock is frozen one minute after sending, so that each test decides
 * how much of the undo window is left. Button state is read from the accessible description, and
 * the outcome of a retraction from the alert and the region's name.
 */
import { act, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { LoomwellHttpError } from '@renderer/services/loomwell/transport'
import { type Connection, ConnectionContext } from '@renderer/services/session/connection'
import type { NotificationSent } from '../../activities/turnOutcomes'
import { NotificationSentCardDeck } from './NotificationCards'

const SENT_AT = Date.parse('2026-03-02T10:00:00Z')
const MINUTE = 60_000

const notice = (id: string, change: Partial<NotificationSent> = {}): NotificationSent => ({
  notificationId: id,
  recipientName: 'Ines',
  createdAt: new Date(SENT_AT).toISOString(),
  scheduled: false,
  scheduledFor: null,
  body: 'It holds',
  priority: 'normal',
  ...change,
})

const retract = vi.fn<(command: string, args: object) => Promise<void>>()
const show = (...props: Parameters<typeof deck>) => render(deck(...props))
const deck = (
  notifications: NotificationSent[],
  statuses?: Parameters<typeof NotificationSentCardDeck>[0]['statuses'],
) => (
  <ConnectionContext value={{ transport: { runCommand: retract } } as unknown as Connection}>
    <NotificationSentCardDeck notifications={notifications} statuses={statuses} />
  </ConnectionContext>
)
/**
 * The pattern fits both "Retract this notification" and "Cancel this scheduled notification" but
 * not the deck's "Next notification". Hidden cards are not matched by role, so a deck yields just
 * the visible card's button.
 */
const undo = () => screen.getByRole('button', { name: /this (scheduled )?notif/ })
/** It says why it can't be pressed. */
const isOff = (button: HTMLElement) => button.hasAttribute('aria-description')
/**
 * The async act lets the settled command and the state updates that follow it finish before the
 * test looks at the screen.
 */
const press = (button: HTMLElement) => act(async () => void fireEvent.click(button))

beforeEach(() => void vi.useFakeTimers({ now: SENT_AT + MINUTE }))
afterEach(() => {
  vi.useRealTimers()
  retract.mockReset()
})

test('a lost connection leaves the way back open, a refusal ends it', async () => {
  show([notice('a')])
  retract.mockRejectedValueOnce(new TypeError('Failed to fetch'))
  await press(undo())
  expect(screen.getByRole('alert').textContent).toBe('Server could not be reached')
  expect(isOff(undo())).toBe(false)

  // The 409 conflict counts as a refusal. It leaves no alert, because the disabled button now
  // gives the reason itself.
  retract.mockRejectedValueOnce(new LoomwellHttpError('late', 'conflict', 409))
  await press(undo())
  expect(screen.queryByRole('alert')).toBeNull()
  expect(isOff(undo())).toBe(true)
})

test('a notification that was taken back keeps its text to itself', async () => {
  show([notice('a')])
  retract.mockResolvedValueOnce()
  await press(undo())
  expect(retract).toHaveBeenCalledWith('notifications.retract', { id: 'a' })
  expect(screen.getByRole('region', { name: 'Notification retracted' }).textContent).toBe(
    'Notification to Ines retracted',
  )
})

test('the way back closes five minutes after sending, and when it was read', async () => {
  const { rerender } = show([notice('a')])
  // One minute has passed already, so this reaches 4:59.999 after sending; the next millisecond
  // makes it exactly five minutes, which is already too late.
  await act(() => vi.advanceTimersByTimeAsync(4 * MINUTE - 1))
  expect(isOff(undo())).toBe(false)
  await act(() => vi.advanceTimersByTimeAsync(1))
  expect(isOff(undo())).toBe(true)

  // An unreadable creation time sets no deadline, which leaves the read status as the only thing
  // that can close the way back here.
  const later = notice('b', { scheduledFor: '2026-03-03T10:00:00Z', createdAt: 'unknown' })
  rerender(deck([later]))
  expect(isOff(undo())).toBe(false)
  rerender(deck([later], new Map([['b', { read: true }]])))
  expect(isOff(undo())).toBe(true)
})

test('a deck shows one card at a time and never an empty place', async () => {
  const { rerender } = show([notice('a'), notice('b'), notice('c')])
  const next = () => screen.getByRole('button', { name: 'Next notification' })
  await press(next())
  await press(next())
  expect(screen.getByText('3/3')).toBeTruthy()
  expect(isOff(next())).toBe(true)
  // The chosen place is still the third, so this checks that it is clamped to the one card left.
  rerender(deck([notice('a')]))
  expect(screen.queryByText('/', { exact: false })).toBeNull()
  expect(screen.getByRole('region', { name: 'Notification sent to Ines' })).toBeTruthy()
})
