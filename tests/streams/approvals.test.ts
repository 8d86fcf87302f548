/*
 * Runs the chat approvals of one window against a sample deployment and checks that the window and
 * the deployment agree on what still waits. openWindow builds the chat controllers and the
 * approvals on the session and clock of the signed-in person, opens a conversation and hands back
 * ways to look and to decide. ask puts proposals into the deployment and has the window read them
 * by leaving the conversation and returning. The tests then decide, fail, delay or decide
 * elsewhere, and compare the window's store with the conversation's own records. All of them share
 * person, which is signed in anew before each test and ended after it.
 */
import { propose } from '@loomwell/sample-deployment'
import {
  createChatProjectController,
  createChatThreadController,
  createReasoningEffort,
} from '@renderer/features/chat'
import { chatOnScreen } from '@renderer/features/chat/approvals/approvedChats'
import { createChatApprovals } from '@renderer/features/chat/approvals/createChatApprovals'
import { decidesApprovals, decidesProposals } from '@renderer/features/chat/approvals/decisions'
import { createDocumentReader } from '@renderer/features/documents'
import { testConnection } from '@renderer/services/session/testing/signIn'
import { createWorkspaceStatus } from '@renderer/services/workspace/workspaceStatus'
import { afterEach, beforeEach, expect, it } from 'vitest'
import { signIn, type SignedIn } from './signedIn'

let person: SignedIn
beforeEach(async () => {
  person = await signIn()
})
afterEach(() => person.end())

/** The chats of one window and what waits in them, in a conversation whose person decides everything. */
async function openWindow() {
  const { session, clock } = person.context
  const connection = testConnection(session, person.context)
  // One connection is made and handed to every part, so the chat and the approvals speak to the
  // deployment through the same session.
  const ports = {
    connection: () => connection,
    status: createWorkspaceStatus(),
    navigate: () => undefined,
  }
  const documentReader = createDocumentReader({ ...ports, activeChatKey: () => null })
  const project = createChatProjectController({ ...ports, ...documentReader })
  const chat = createChatThreadController({
    ...ports,
    project,
    documentReader,
    reasoning: createReasoningEffort(ports),
    // A frame is 16 ms on the person's clock and not a real browser frame, so whatever waits for a
    // frame moves on only with that clock.
    nextFrame: (run) => clock.after(16, run),
  })
  const approvals = createChatApprovals({ ...ports, chat: chatOnScreen(chat) })
  // The approvals start before the conversation is opened, so they are already running when the
  // chat on screen changes.
  approvals.start()
  const conversation = newConversation()
  await chat.openChatConversation(conversation.id)
  const shown = () => approvals.store.getState()
  // An opened conversation does not yet mean that its approvals were read. Until the snapshot is
  // there, an empty list of proposals would prove nothing.
  await person.until(() => shown().snapshot !== null)
  return {
    approvals,
    chat,
    conversation,
    shown,
    decideProposal: decidesProposals(approvals),
    decideApproval: decidesApprovals(approvals),
  }
}

const newConversation = () => {
  const { chats, people } = person.deployment.data
  const [owner] = people
  if (!owner) throw new Error('Nobody works here.')
  // The conversation asks for approval by hand, which gives the mode test a known mode to start
  // from and to fall back to.
  return chats.start({ title: 'Prices', approve_mode: 'manual' }, owner)
}

type Asked = Parameters<typeof propose>[2]

/** Has the agent ask for these, and waits until they are offered. */
async function ask(
  { chat, conversation, shown }: Awaited<ReturnType<typeof openWindow>>,
  ...names: Asked[]
) {
  // The proposals are made in the deployment directly, so this needs no running turn.
  names.forEach((name) => propose(person.deployment, conversation, name))
  // Opening a fresh conversation and then this one again makes the window read the conversation
  // anew, now with the proposals in it.
  await chat.openChatConversation(newConversation().id)
  await chat.openChatConversation(conversation.id)
  // The count must match exactly: three names wait for three proposals. A conversation in which
  // something waited before would never reach it.
  await person.until(() => shown().proposals.length === names.length)
  return shown().proposals
}

/**
 * The id has to stand between two slashes, so this matches the paths below a conversation but not
 * a path that ends with its id.
 */
const pathOf = (conversationId: string) => new RegExp(`/${conversationId}/`)

it('sends two decisions in a row, and offers neither of them again', async () => {
  const window = await openWindow()
  const { conversation, decideProposal, shown } = window
  const [first, second, third] = await ask(window, 'command', 'rule', 'outside')
  if (!first || !second) throw new Error('Nothing waits.')
  // Both decisions are under way before either is answered, so the answer to one must not bring
  // the other back or drop the third.
  await Promise.all([decideProposal(first, 'allow'), decideProposal(second, 'deny')])
  expect(shown().proposals).toEqual([third])
  expect(conversation.pending_proposals.map(({ id }) => id)).toEqual([third?.id])
  // A decision on something already settled has to fail loudly instead of passing as a second
  // success.
  await expect(decideProposal(first, 'allow')).rejects.toThrow('no longer')
})

it('fails with a decision that did not arrive, and still offers the action', async () => {
  const window = await openWindow()
  const [waiting] = await ask(window, 'command')
  if (!waiting) throw new Error('Nothing waits.')
  const { conversation, decideProposal, shown } = window
  // The fault is spent on the first decision. The same decision goes through further down without
  // anything being taken back.
  person.deployment.faults.add({ method: 'POST', answer: { status: 502 } })
  await expect(decideProposal(waiting, 'allow')).rejects.toThrow()
  // The window and the deployment are compared together: after the failure both still hold the one
  // proposal.
  expect([shown().proposals.length, conversation.pending_proposals.length]).toEqual([1, 1])
  await decideProposal(waiting, 'allow')
  expect(conversation.pending_proposals).toEqual([])
})

it('never shows in one chat what waits in another', async () => {
  const window = await openWindow()
  const { chat, conversation, shown } = window
  await ask(window, 'command')
  const other = newConversation()
  await chat.openChatConversation(other.id)
  // Answers for the first conversation now come three seconds late, so they arrive after the
  // person has already moved on to the other one.
  person.deployment.faults.add({ path: pathOf(conversation.id), times: 9, delayMs: 3000 })
  // Neither opening is awaited. The second has to begin while the first is still on its way.
  void chat.openChatConversation(conversation.id)
  void chat.openChatConversation(other.id)
  expect(shown().proposals).toEqual([])
  // Five seconds are more than the delay of three, so the late answers had their chance to spoil
  // the list before it is checked again.
  await person.clock.advance(5000)
  await person.until(() => shown().snapshot !== null)
  expect(shown().proposals).toEqual([])
})

it('keeps the mode of a new chat, and shows that of a conversation as it is confirmed', async () => {
  const { approvals, chat, conversation, shown } = await openWindow()
  const modeOf = (key: string) => chat.store.getState().chatThreads.get(key)?.approveMode
  const key = chat.startNewChat()
  // There is no conversation yet to change, so the mode stays with the chat itself and must
  // survive the switch to another one.
  await approvals.changeMode('manual')
  await chat.openChatConversation(conversation.id)
  expect(modeOf(key)).toBe('manual')

  await person.until(() => shown().snapshot !== null)
  const open = chat.store.getState().activeChatKey ?? ''
  person.deployment.faults.add({ method: 'POST', answer: { status: 409 } })
  await expect(approvals.changeMode('always')).rejects.toThrow()
  // A refused change leaves the old mode on both sides, so the window never claims a mode that the
  // deployment did not accept.
  expect([modeOf(open), conversation.approve_mode]).toEqual(['manual', 'manual'])
  await person.until(() => shown().snapshot !== null)
  await approvals.changeMode('always')
  // The shown mode is waited for, since it may follow the confirmation a little later than
  // changeMode returns.
  await person.until(() => modeOf(open) === 'always')
  expect(conversation.approve_mode).toBe('always')
})

it('offers what a sub-agent asks while its chat waits for it', async () => {
  const { chat, conversation, decideApproval, shown } = await openWindow()
  const { data } = person.deployment
  chat.submitChat({ text: 'two agents' })
  // The run below takes its parent from the active turn, so that turn must exist and be waiting
  // before the run is launched.
  await person.until(() => conversation.active_turn?.status === 'waiting_for_subagents')
  const run = data.runs.launch(
    {
      conversation_id: conversation.id,
      parent_turn_id: conversation.active_turn?.turn_id ?? '',
      alias: 'Scout',
      agent_selector: 'scout',
      agent_name: 'Scout',
      task: 'ask for permission',
    },
    data.person(conversation.user_id),
  )
  await person.until(() => shown().approvals.length > 0)
  const [approval] = shown().approvals
  if (!approval) throw new Error('Nothing waits.')
  expect(approval.run_id).toBe(run.id)
  await decideApproval(approval, 'deny')
  expect(shown().approvals).toEqual([])
  // The approval leaves the window as soon as the decision is through, while the run itself may
  // need longer to move on.
  await person.until(() => run.status !== 'waiting_for_approval')
})

it('takes away what was decided in another window, while the turn goes on', async () => {
  const { chat, conversation, shown } = await openWindow()
  const { data } = person.deployment
  chat.submitChat({ text: 'approve command' })
  await person.until(() => shown().proposals.length === 1)
  const id = shown().proposals[0]?.id ?? ''
  // The decision is written into the deployment's data and not sent by this window, so the window
  // can only learn of it from outside.
  data.chats.settle(conversation, id)
  data.decided(id, 'deny')
  await person.until(() => shown().proposals.length === 0)
})
