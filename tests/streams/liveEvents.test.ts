/*
 * Checks two subscriptions to live events, that of a single conversation and that of the knowledge
 * files. Both tests put a gap into the listening, one by a lost connection and one by ending a
 * subscription, and expect what happened around the gap to be told afterwards in order.
 */
import { createConversationEvents } from '@renderer/services/loomwell/conversationRooms'
import {
  subscribeToKnowledgeEvents,
  type KnowledgeEvent,
} from '@renderer/services/loomwell/workspaceEvents'
import { afterEach, beforeEach, expect, it } from 'vitest'
import { signIn, type SignedIn } from './signedIn'

let person: SignedIn
beforeEach(async () => {
  person = await signIn()
})
afterEach(() => person.end())

it('hears that a conversation was compacted, also when the connection was lost meanwhile', async () => {
  const { data, sockets } = person.deployment
  const { id } = data.chats.start({ title: 'Offers' }, data.person(person.userId))
  const heard: string[] = []
  createConversationEvents(person.context).subscribeToConversationChatEvents(id, {
    onOpen: () => heard.push('open'),
    onEvent: ({ type, payload }) => heard.push(`${type} ${String(payload.state)}`),
  })
  await person.until(() => heard.length === 1)
  await person.transport.runCommand('loomwell_chat_conversation_compact', {
    conversationId: id,
    instructions: null,
  })
  // The command has returned before the connection is dropped, so its outcome has to be told after
  // the second "open".
  sockets.drop(1012)
  await person.until(() => heard.length === 3)
  expect(heard).toEqual(['open', 'open', 'compaction_status completed'])
})

it('hears of every document that changes, with one subscription after the other', async () => {
  const { events } = person.deployment
  const seen: KnowledgeEvent[] = []
  // One object serves both subscriptions. The second must go on behind the event the first has
  // heard; from the old position it would tell of team/a.md again.
  const cursors = { knowledge: events.head('knowledge'), notifications: 0 }
  const subscribe = (workflowProtocol?: 3) =>
    subscribeToKnowledgeEvents(
      { onEvent: (event) => seen.push(event), cursors, workflowProtocol },
      person.context,
    )
  const change = (path: string) =>
    events.publish('knowledge', 'knowledge.file_changed', { path, action: 'updated' })

  const stop = subscribe()
  change('team/a.md')
  await person.until(() => seen.length === 1)
  stop()
  // These two are published while nobody is subscribed, so they reach the list only if the next
  // subscription catches up.
  change('team/b.md')
  change('team/c.md')
  subscribe(3)
  await person.until(() => seen.length === 3)
  expect(seen.map((event) => event.path)).toEqual(['team/a.md', 'team/b.md', 'team/c.md'])
})
