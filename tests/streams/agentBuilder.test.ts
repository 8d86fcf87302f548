/*
 * Follows a builder chat over a live stream while its token expires and its connection drops, then
 * compares what arrived with the history the server replays. Finally it reads the chat's messages
 * and clears it, which archives it and opens a new one.
 */
import { createBuilderClient } from '@renderer/services/loomwell/agentBuilder/builderClient'
import type { BuilderV2Event } from '@renderer/services/loomwell/agentBuilder/events'
import { openBuilderChatStream } from '@renderer/services/loomwell/agentBuilder/stream'
import { afterEach, beforeEach, expect, it } from 'vitest'
import { signIn, type SignedIn } from './signedIn'

let person: SignedIn
beforeEach(async () => {
  person = await signIn()
})
afterEach(() => person.end())

it('hears every step of a builder chat, live and replayed alike', async () => {
  const client = createBuilderClient(person.transport)
  const { chat } = await client.createBuilderChat({ idempotency_key: 'create-1' })
  // Keyed by sequence number, so an event delivered again after the reconnect takes the place of
  // the first copy.
  const events = new Map<number, BuilderV2Event>()
  const complaints: string[] = []
  const stream = openBuilderChatStream(
    {
      chatId: chat.chat_id,
      onFrame: (frame) => {
        if (frame.type === 'builder_event') events.set(frame.event.seq, frame.event)
        if (frame.type === 'error') complaints.push(frame.message)
      },
    },
    person.context,
  )
  const content = 'Create an agent that answers questions about breakage.'
  await client.sendBuilderMessage(chat.chat_id, { idempotency_key: 'message-1', content })
  // Waits until the job is under way, so that the interruption falls between its events.
  await person.until(() => events.size > 5)
  person.expireToken()
  person.deployment.sockets.drop(1012)
  const ended = (event: BuilderV2Event) =>
    event.type === 'job_status' && event.payload.status === 'succeeded'
  await person.until(() => [...events.values()].some(ended))

  const replay = await client.listBuilderEvents(chat.chat_id)
  // A Map keeps the order of first arrival, so this proves the order as well as the content.
  expect([...events.values()]).toEqual(replay.events)
  expect(stream.getCursor()).toBe(replay.high_watermark)
  expect(complaints).toEqual([])
  // Reads after event 1 up to event 3, so the second and third events are expected.
  expect(await client.listBuilderEvents(chat.chat_id, 1, 3)).toMatchObject({
    events: replay.events.slice(1, 3),
    high_watermark: 3,
    has_more: false,
  })
  const { messages } = await client.getBuilderChatHistory(chat.chat_id)
  expect(messages.map((message) => message.role)).toEqual(['user', 'builder'])

  const next = await client.clearBuilderChat(chat.chat_id, { idempotency_key: 'clear-1' })
  const { chats } = await client.listBuilderChats()
  expect(chats.map(({ chat_id, status }) => [chat_id, status])).toEqual([
    [next.chat.chat_id, 'active'],
    [chat.chat_id, 'archived'],
  ])
})
