import { createScopedChats } from '@renderer/hooks/scopedChat/createScopedChats'
import type {
  ScopedChatSession,
  ScopedChatSessionSnapshot,
} from '@renderer/hooks/scopedChat/scopedChatTypes'
import { createChatStreamReads, createChatStreams } from '@renderer/services/chatStream'
import { createChatClient } from '@renderer/services/loomwell/chats/client'
import { createConversationEvents } from '@renderer/services/loomwell/conversationRooms'
import { createLoomwellTransport } from '@renderer/services/loomwell/transport'
import { loomwellInvokeWeb } from '@renderer/services/loomwell/webCommands'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { signIn, type SignedIn } from './signedIn'

const DOCUMENT = 'engineering/Notes/Supplier call.md'

let person: SignedIn
beforeEach(async () => {
  person = await signIn()
})
afterEach(() => person.end())

/** The chat beside a document, as a window opens it. */
async function openSideChat() {
  const { session, clock } = person.context
  const transport = createLoomwellTransport(session, { clock, webCommands: loomwellInvokeWeb })
  const chats = createScopedChats({
    session,
    clock,
    client: createChatClient(transport),
    streams: createChatStreams({ ...person.context, reads: createChatStreamReads(transport) }),
    events: createConversationEvents(person.context),
    nextFrame: (run) => clock.after(16, run),
  })
  const chat = chats.getOrCreateScopedChatSession(DOCUMENT)
  chat.ensureFreshResolve()
  chat.ensureFreshResolve()
  await become(chat, ({ status }) => status === 'ready')
  return chat
}

const become = (chat: ScopedChatSession, isSo: (now: ScopedChatSessionSnapshot) => boolean) =>
  person.until(() => isSo(chat.store.getState()))

const idle = ({ isStreaming }: ScopedChatSessionSnapshot) => !isStreaming

const textsOf = (chat: ScopedChatSession) =>
  chat.store.getState().messages.map(({ role, text }) => `${role}: ${text.slice(0, 30)}`)

const stored = () => {
  const { conversations } = person.deployment.data.chats
  const conversation = conversations.findLast((each) => each.scoped_loomwell_path === DOCUMENT)
  if (!conversation) throw new Error('The document has no conversation yet.')
  return conversation
}

it('answers beside the document, and says when the document may have changed', async () => {
  const chat = await openSideChat()
  const settled = vi.fn()
  chat.registerOnTurnSettled(settled)
  expect(person.deployment.traffic.to('POST', '/v1/chat-conversations/scoped')).toHaveLength(1)
  expect([chat.submit('  '), chat.submit(' Write it down '), chat.submit('And?')]).toEqual([
    false,
    true,
    false,
  ])
  await become(chat, idle)
  expect(textsOf(chat)).toEqual([
    'user: Write it down',
    expect.stringMatching(/^assistant: I wrote it down/),
  ])
  expect(chat.store.getState().messages.map(({ id }) => id)).toEqual(
    stored().messages.map(({ id }) => id),
  )
  expect(settled).toHaveBeenCalledOnce()
})

it('takes up a turn that waits for approval after a restart', async () => {
  const first = await openSideChat()
  stored().approve_mode = 'manual'
  first.submit('Ask for approval before you save it')
  const waits = ({ messages }: ScopedChatSessionSnapshot) =>
    messages.at(-1)?.statusNote === 'Waiting for approval...' &&
    messages.at(-1)?.approvalProposalIds?.length === 1
  await become(first, waits)

  const second = await openSideChat()
  const settled = vi.fn()
  second.registerOnTurnSettled(settled)
  await become(second, waits)
  expect(stored().presentations).toHaveLength(1)
  const [proposal] = stored().pending_proposals
  person.deployment.data.decided(proposal?.id ?? '', 'allow')
  await become(second, idle)
  expect(textsOf(second).at(-1)).toMatch('assistant: Done.')
  expect(settled).toHaveBeenCalledOnce()
})
