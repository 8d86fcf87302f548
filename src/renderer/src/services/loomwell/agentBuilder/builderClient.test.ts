/*
 * Runs the builder client on a transport whose bridge is a stub: it records each command and gives
 * the same prepared answer every time. The tests thus cover what the client makes of an answer,
 * and what it sends, without a deployment.
 */
import type { JsonRecord } from '@shared/json/records'
import { testSession } from '@shared/testing/testSession'
import { systemClock } from '@shared/time/clock'
import { expect, it } from 'vitest'
import { createLoomwellTransport } from '../transport'
import { runWebCommand } from '../webCommands'
import { createBuilderClient } from './builderClient'
import { builderEvent, chat, CHAT, historyMessage } from './testing/builderRecords'

/** A client in the program, whose main process hands on this answer. */
const answering = (answer: unknown) => {
  // Filled as commands arrive, and returned by reference, so a test can read it after its calls.
  const calls: [command: string, args?: JsonRecord][] = []
  const transport = createLoomwellTransport(testSession('http://deployment/v1'), {
    bridge: {
      invoke(command, args) {
        calls.push([command, args])
        return Promise.resolve(answer)
      },
    },
    webCommands: runWebCommand,
    clock: systemClock,
  })
  return { client: createBuilderClient(transport), calls }
}

// Of three stored messages one survives: the role "assistant" is not among those known, and
// "colour" is a member that the exact check does not admit. The missing cursor comes back as null.
it('reads a history without what tools said, and drops what it does not know', async () => {
  const { client } = answering({
    chat: chat(),
    messages: [
      historyMessage({ role: 'tool', tool_name: 'read_agent', tool_data: { secret: 1 } }),
      historyMessage({ role: 'assistant' }),
      historyMessage({ colour: 'red' }),
    ],
  })
  const history = await client.getBuilderChatHistory(CHAT)
  expect(history).toEqual({
    chat: chat(),
    messages: [historyMessage({ role: 'tool', tool_name: null, tool_data: null })],
    next_cursor: null,
  })
})

/**
 * A sound page that breaks off early: it holds event 3, while the high watermark is 9. Tests
 * override single members to spoil it.
 */
const replay = (changes: JsonRecord = {}) => ({
  v: 2,
  events: [builderEvent(3)],
  next_seq: 3,
  high_watermark: 9,
  has_more: true,
  ...changes,
})

// The two refusals differ in their message: a bad event passes the check of the page and fails at
// that of the events, while a wrong version already fails at the page.
it('refuses a replay with one unsound event, and leaves out what the contract does not name', async () => {
  const { client } = answering({ ...replay(), trace: 'x' })
  expect(await client.listBuilderEvents(CHAT, 2, 9)).toEqual(replay())
  await expect(
    answering(replay({ events: [builderEvent(-1)] })).client.listBuilderEvents(CHAT),
  ).rejects.toThrow('Builder v2 event did not match the public contract.')
  await expect(answering(replay({ v: 1 })).client.listBuilderEvents(CHAT)).rejects.toThrow(
    'Builder replay response did not match the v2 contract.',
  )
})

// Event 4 has the unknown type "mood". It must stay in the list with its number, or the sequence
// would jump from 3 to 5.
it('keeps the place of an event that only newer programs know', async () => {
  const events = [builderEvent(3), builderEvent(4, 'mood', { is: 'good' }), builderEvent(5)]
  const { client } = answering(replay({ events }))
  const read = await client.listBuilderEvents(CHAT, 2)
  expect(read.events.map(({ seq, type }) => [seq, type])).toEqual([
    [3, 'user_message'],
    [4, 'unknown'],
    [5, 'user_message'],
  ])
})

it('continues a chat with a new key each time', async () => {
  const { client, calls } = answering({ chat: chat() })
  await client.continueBuilderInNewChat(CHAT)
  await client.continueBuilderInNewChat(CHAT)
  // The body is compared as JSON text, so the pattern sees the key with its quotes. The 36
  // characters are those of a UUID with hyphens.
  const keys = calls.map(([, args]) => JSON.stringify(args?.body))
  expect(keys[0]).toMatch(/"builder-continue-[0-9a-f-]{36}"/)
  // Two calls without a key of their own must give two different bodies.
  expect(new Set(keys).size).toBe(2)
})
