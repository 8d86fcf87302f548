import { createTestClock } from '@shared/testing/testClock'
import { expect, it } from 'vitest'
import { createStore } from 'zustand/vanilla'
import type { AgentRun } from '@renderer/services/loomwell/agentRuns/runRecords'
import { run } from '@renderer/services/loomwell/agentRuns/testing/sampleRuns'
import type { Connection } from '@renderer/services/session/connection'
import { type AgentRunsState, NOTHING_KNOWN } from './agentRunsState'
import { createChatRuns, runsOpenedAs } from './createChatRuns'

const clock = createTestClock()
const connection = { clock } as unknown as Connection

function openWindow({ failures = 0 } = {}) {
  const opened: { wanted?: string | null; tell(state: Partial<AgentRunsState>): void }[] = []
  const load = async () => {
    // Counts loads across all chats: with 3, the first three fail and the fourth succeeds.
    failures -= 1
    if (failures >= 0) throw new TypeError('Failed to fetch dynamically imported module')
    return follow
  }
  const chatRuns = createChatRuns(load)
  function follow({ selectedRunId = null }: { selectedRunId?: string | null }) {
    const store = createStore<AgentRunsState>(() => ({ ...NOTHING_KNOWN, selectedRunId }))
    // One entry for each follower, in the order of entering; leaving for no chat adds none.
    opened.push({ wanted: selectedRunId, tell: store.setState })
    const select = (runId: string) => store.setState({ selectedRunId: runId })
    const never = async () => false
    const commands = { steer: never, stop: never, clear: never, decide: never }
    return { store, select, ...commands, retry() {}, clearError() {}, start: () => () => {} }
  }
  async function enter(conversationId: string | null) {
    chatRuns.enter(conversationId === null ? null : { connection, conversationId })
    // Moves no time, but lets the pending promises of the load run on.
    await clock.advance(0)
  }
  return { chatRuns, opened, enter, isShown: () => runsOpenedAs(chatRuns.store.getState()) > 0 }
}

it('remembers for each chat which sub-agent was looked at', async () => {
  const { chatRuns, opened, enter, isShown } = openWindow()
  // Without a chat there is no panel to change, so this must not show up in chat one later.
  chatRuns.open('nobody is there')
  await enter('one')
  chatRuns.open('run 1')
  expect(isShown()).toBe(true)
  await enter('two')
  expect(isShown()).toBe(false)
  await enter('one')
  expect(isShown()).toBe(true)
  // The person comes back to the chat, not to the panel.
  expect(chatRuns.store.getState().takesFocus).toBe(false)
  chatRuns.close()
  await enter(null)
  await enter('one')
  expect(isShown()).toBe(false)
  // Closing keeps the selected run, so the fourth follower is still asked for it although the
  // panel is hidden.
  expect(opened.map(({ wanted }) => wanted)).toEqual([null, null, 'run 1', 'run 1'])
})

it('still knows the sub-agents of a chat while they are listed again', async () => {
  const { chatRuns, opened, enter } = openWindow()
  const runs = [run() as AgentRun]
  const known = () => chatRuns.store.getState().runs
  await enter('one')
  opened[0]?.tell({ runs })
  await enter(null)
  expect(known()).toBe(runs)
  await enter('two')
  expect(known()).toEqual([])
  await enter('one')
  // Index 2 is the second stay in chat one. Its `runs` are still null, which must not replace the
  // remembered ones.
  opened[2]?.tell({ connection: 'connecting' })
  expect(known()).toBe(runs)
})

it('forgets a run that the deployment no longer has, not one that cannot be read now', async () => {
  const { chatRuns, opened, enter, isShown } = openWindow()
  await enter('one')
  chatRuns.open('run 1')
  // The selection is gone, but with an error beside it that proves nothing yet.
  opened[0]?.tell({ isLoading: false, selectedRunId: null, error: 'Server could not be reached' })
  expect(isShown()).toBe(true)
  // Now the missing selection counts: the panel gives up its run and has nothing to show.
  opened[0]?.tell({ error: '' })
  expect(isShown()).toBe(false)
})

it('follows the sub-agents of a chat that was opened without a network once there is one', async () => {
  const { chatRuns, opened, enter } = openWindow({ failures: 3 })
  await enter('left before that')
  await enter('one')
  expect(opened).toEqual([])
  await clock.advance(10_000)
  // The load for the chat that was left must not open a follower of its own.
  expect(opened).toHaveLength(1)
  expect(chatRuns.store.getState().agentRuns).not.toBeNull()
})
