import { expect, it } from 'vitest'
import { createStore } from 'zustand/vanilla'
import type { Connection } from '@renderer/services/session/connection'
import { type AgentRunsState, NOTHING_KNOWN } from './agentRunsState'
import { createChatRuns, isRunShown } from './createChatRuns'

const connection = {} as Connection

function openWindow() {
  const opened: { wanted?: string | null; tell(state: Partial<AgentRunsState>): void }[] = []
  const chatRuns = createChatRuns(async () => ({ selectedRunId = null }) => {
    const store = createStore<AgentRunsState>(() => ({ ...NOTHING_KNOWN, selectedRunId }))
    opened.push({ wanted: selectedRunId, tell: store.setState })
    const select = (runId: string) => store.setState({ selectedRunId: runId })
    const never = async () => false
    const commands = { steer: never, stop: never, clear: never, decide: never }
    return { store, select, ...commands, reload() {}, close() {} }
  })
  async function enter(conversationId: string | null) {
    chatRuns.enter(conversationId === null ? null : { connection, conversationId })
    await Promise.resolve()
  }
  return { chatRuns, opened, enter, isShown: () => isRunShown(chatRuns.store.getState()) }
}

it('remembers for each chat which sub-agent was looked at', async () => {
  const { chatRuns, opened, enter, isShown } = openWindow()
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
  expect(opened.map(({ wanted }) => wanted)).toEqual([null, null, 'run 1', 'run 1'])
})

it('forgets a run that the deployment no longer has, not one that cannot be read now', async () => {
  const { chatRuns, opened, enter, isShown } = openWindow()
  await enter('one')
  chatRuns.open('run 1')
  opened[0]?.tell({ isLoading: false, selectedRunId: null, error: 'Server could not be reached' })
  expect(isShown()).toBe(true)
  opened[0]?.tell({ error: '' })
  expect(isShown()).toBe(false)
})
