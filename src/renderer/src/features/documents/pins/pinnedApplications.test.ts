/*
 * Checks the pins as a person sees them against what a sample deployment has stored. Many calls
 * are deliberately not awaited, because the store has to change before the deployment answers.
 * Faults planted for one method refuse a single kind of change, which shows that undoing it leaves
 * the others alone.
 */
import type { SampleDeployment } from '@loomwell/sample-deployment'
import { startDeployment } from '@shared/testing/startDeployment'
import { beforeEach, expect, it, vi } from 'vitest'
import { memoryValues } from '@renderer/features/signIn/testing/window'
import { signInTo, testConnection } from '@renderer/services/session/testing/signIn'
import { createPinnedApplications, type PinnedApplications } from './createPinnedApplications'

let deployment: SampleDeployment
let pins: PinnedApplications

/**
 * The blank title and icon call for the fallbacks, so this pin shows as "Launch board.html", the
 * last segment of its path.
 */
const BOARD = { path: 'company/Launch board.html', title: ' ', icon: '' }
const MEETINGS = { path: 'company/How we meet.md', title: 'Meetings', icon: 'users' }
const shown = () => pins.store.getState().map(({ title, position }) => [title, position])
const stored = () => deployment.data.pins.map(({ path }) => path)

beforeEach(async () => {
  deployment = await startDeployment()
  // Emptied so that the positions can be foretold: the first pin gets -1, the second -2.
  deployment.data.pins.length = 0
  vi.spyOn(console, 'error').mockReturnValue()
  pins = createPinnedApplications(testConnection(signInTo(deployment).session), memoryValues())
})

it('puts each new pin on top, and keeps the place of one that is renamed', async () => {
  const first = await pins.pinApplication(BOARD)
  // Not awaited, so what follows is the list before the deployment has answered.
  void pins.pinApplication(MEETINGS)
  expect(shown()).toEqual([
    ['Meetings', -2],
    ['Launch board.html', -1],
  ])
  expect(await pins.renameApplication(first.id, 'Board')).toMatchObject({ id: first.id })
  expect(shown()).toEqual([
    ['Meetings', -2],
    ['Board', -1],
  ])
  await expect(pins.renameApplication('unknown', 'x')).rejects.toThrow('not found')
})

it('undoes a refused change and no other', async () => {
  const { id } = await pins.pinApplication(BOARD)
  // Only the PUT for the meetings is refused. The removal queued behind it is a DELETE and goes
  // through.
  deployment.faults.add({ method: 'PUT', answer: { status: 403 } })
  const refused = pins.pinApplication(MEETINGS)
  const removed = pins.unpinApplication(id)
  // Both changes show at once: the board is gone, and the meetings stand at -2 because the board
  // still held -1 when they were pinned.
  expect(shown()).toEqual([['Meetings', -2]])
  await expect(refused).rejects.toThrow()
  await removed
  expect(shown()).toEqual([])

  await pins.pinApplication(BOARD)
  deployment.faults.add({ method: 'DELETE', answer: { status: 403 } })
  const [pin] = pins.store.getState()
  await expect(pins.unpinApplication(pin?.id ?? '')).rejects.toThrow()
  // The refused removal brings the board back.
  expect(shown()).toHaveLength(1)
})

it('takes off a pin that the deployment has not confirmed yet', async () => {
  void pins.pinApplication(BOARD)
  // The pin still has its made-up id here. The removal must wait for the pin to be stored and then
  // delete it under the real id.
  const [pin] = pins.store.getState()
  await pins.unpinApplication(pin?.id ?? '')
  expect([shown(), stored()]).toEqual([[], []])
})

it('remembers where a document is found again', async () => {
  const { id } = await pins.pinApplication(BOARD)
  pins.healDocumentId(id, 'found')
  // The same id again must send nothing. The two PUTs counted below are the pin itself and the
  // first healing.
  pins.healDocumentId(id, 'found')
  expect(pins.store.getState()).toMatchObject([{ documentId: 'found' }])
  await expect
    .poll(() => deployment.traffic.to('PUT', '/v1/pinned-applications/by-target'))
    .toHaveLength(2)
})
