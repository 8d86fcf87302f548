/*
 * Runs the note against simulated deployments under fake timers and compares its text at two
 * moments, 12 and 42 seconds after mounting. Each row gives the deployment's state, whether the
 * loss is told elsewhere, and the early and late text; undefined means that no note is shown.
 */
import { act, render, screen } from '@testing-library/react'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { testSession } from '@shared/testing/testSession'
import { systemClock } from '@shared/time/clock'
import { parseLoomwellHttpError } from '@renderer/services/loomwell/transport'
import { type Connection, ConnectionContext } from '@renderer/services/session/connection'
import { UnreachableNote } from './UnreachableNote'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

const AWAY = 'Server could not be reached'
const BLOCKED = expect.stringContaining('no live connection')
const SIGNED_OUT = 'Your network wants you to sign in again.'

/**
 * The async form lets promises settle between timers, and act applies the state updates they
 * cause.
 */
const pass = (ms: number) => act(() => vi.advanceTimersByTimeAsync(ms))
const told = () => screen.queryByRole('alert')?.querySelector('p')?.textContent

it.each([
  ['away', false, [AWAY, AWAY]],
  ['away', true, [undefined, undefined]],
  ['behind a sign-in page', false, [SIGNED_OUT, SIGNED_OUT]],
  ['answering', false, [AWAY, BLOCKED]],
  ['answering', true, [undefined, BLOCKED]],
  ['older', false, [AWAY, BLOCKED]],
])(
  'says what is missing of a deployment that is %s, told elsewhere: %s',
  async (state, isToldElsewhere, expected) => {
    const fetchLoomwellJson = async () => {
      // A 404 counts as an answer, so this row expects the same as "answering".
      if (state === 'older') throw parseLoomwellHttpError('{"detail":"Not Found"}', 404)
      if (state !== 'answering') throw new TypeError('Failed to fetch')
    }
    // Fetch reports this type for a redirect that it was told not to follow.
    const type = state === 'behind a sign-in page' ? 'opaqueredirect' : 'basic'
    vi.spyOn(globalThis, 'fetch').mockResolvedValue({ type } as Response)
    const session = testSession('https://loomwell.example/v1')
    const connection = { session, clock: systemClock, transport: { fetchLoomwellJson } }
    render(
      <ConnectionContext value={connection as unknown as Connection}>
        <UnreachableNote isToldElsewhere={isToldElsewhere} />
      </ConnectionContext>,
    )
    // As long as a gateway needs that has ended a silent connection.
    await pass(6000)
    expect(told()).toBeUndefined()
    // Now 12 seconds in: past the note's patience of 8, but before 16, when a further wait of 8
    // lets it say "blocked".
    await pass(6000)
    const early = told()
    for (let step = 0; step < 3; step += 1) await pass(10_000)
    expect([early, told()]).toEqual(expected)
  },
)
