/*
 * Runs the hook that reads workflow capabilities against a stubbed fetch, which hands out prepared
 * answers in order. A test clock moves on until all of them are taken, so the waits between
 * attempts cost no real time. The tests compare what the hook says before, during and after that.
 */
import { act, renderHook } from '@testing-library/react'
import { createTestClock } from '@shared/testing/testClock'
import { testSession } from '@shared/testing/testSession'
import { expect, it, vi } from 'vitest'
import { testConnection } from './testing/signIn'
import { useReadWorkflowCapabilities } from './workflowCapabilities'

/** What a page knows at first, and after the deployment has given these answers. */
async function signIn(...answers: Response[]) {
  vi.stubGlobal('fetch', async () => answers.shift() ?? Response.error())
  const clock = createTestClock()
  const connection = testConnection(testSession('https://a.example/v1'), { clock })
  const { result } = renderHook(() => useReadWorkflowCapabilities(connection))
  // Read before any answer can arrive, so this is the first render's value.
  const atFirst = result.current.value
  // An answer of `fetch` takes real turns of the event loop.
  while (answers.length > 0) await act(() => clock.advance(1000))
  return { atFirst, now: () => result.current.value }
}

it('knows nothing of workflows while a deployment is away, and shows them once it is back', async () => {
  const all = {
    workflows: true,
    workflowCommandCentreV2: true,
    workflowHumanResponsesV1: true,
    workflowTriggersV3: true,
  }
  // A new Response for every attempt, since a body can be read once.
  const away = () => new Response('', { status: 503 })
  const { atFirst, now } = await signIn(away(), away(), Response.json(all))
  expect(atFirst).toBeNull()
  const known = { hasWorkflows: true, hasCommandCentre: true, hasReviews: true, protocol: 3 }
  await expect.poll(now).toEqual(known)
})

it('takes a deployment that does not know the question for one without workflows', async () => {
  // The queue is empty as soon as fetch is called, possibly before the hook has rendered the
  // answer; hence the poll.
  const { now } = await signIn(new Response('', { status: 404 }))
  await expect.poll(now).toMatchObject({ hasWorkflows: false, protocol: 2 })
})
