/*
 * Runs useWorkflowResource on a test clock against a queue of prepared answers, to see which
 * failures it waits out and which end the reading. Polling is left off, so any repeated read comes
 * from the waiting itself.
 */
import { act, renderHook } from '@testing-library/react'
import { createTestClock } from '@shared/testing/testClock'
import { expect, it } from 'vitest'
import { LoomwellHttpError } from '@renderer/services/loomwell/transport'
import { type PagePlatform, PlatformContext } from '@renderer/services/session/platform'
import { useWorkflowResource } from './useWorkflowResource'

const failure = (status: number) => new LoomwellHttpError('Not now', undefined, status)

function open(answers: (string | Error)[]) {
  const clock = createTestClock()
  // Only the clock is supplied; the cast hides that the rest of the platform is undefined.
  const platform = { clock } as unknown as PagePlatform
  const load = async () => {
    // One read too many yields this text as data, so an unexpected repeat shows up in the result.
    const answer = answers.shift() ?? 'nobody asked for this'
    if (answer instanceof Error) throw answer
    return answer
  }
  const { result } = renderHook(() => useWorkflowResource(load), {
    wrapper: ({ children }) => <PlatformContext value={platform}>{children}</PlatformContext>,
  })
  // Time passes inside act, so React has applied the updates before the test looks.
  return { result, pass: (ms: number) => act(() => clock.advance(ms)) }
}

it('says that the deployment is away, and shows the result once it is back', async () => {
  const { result, pass } = open([failure(503), failure(0), 'the result'])
  await pass(0)
  // The first failure is already told while the reading goes on.
  expect(result.current).toMatchObject({ data: null, loading: false })
  expect(result.current.error).not.toBe('')
  await pass(10_000)
  expect(result.current).toMatchObject({ data: 'the result', error: '' })
})

it('asks no further for what is refused', async () => {
  const { result, pass } = open([failure(403)])
  await pass(60_000)
  // Data would be the fallback text had there been a second read within the minute.
  expect(result.current).toMatchObject({ data: null, refreshing: false })
})
