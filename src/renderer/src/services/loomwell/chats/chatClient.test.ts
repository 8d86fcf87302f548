/*
 * Drives the chat client against a started deployment and checks both what the client answers and
 * what the deployment then holds or was sent. Each case signs a person in, and most prepare
 * conversations directly in the deployment's data, so that the client has something to work on.
 * The deployment is shared by the whole file, which is why cases look for their own ids instead of
 * counting what is there.
 */
import { expect, it } from 'vitest'
import { propose } from '@loomwell/sample-deployment'
import { startDeployment } from '@shared/testing/startDeployment'
import { connectAsPage, signInTo } from '../../session/testing/signIn'
import { runtimes } from '../testing/runtimes'
import { createChatClient } from './chatClient'

const deployment = await startDeployment()

// Runs once per entry of `runtimes`, since the same calls have to work over each kind of
// connection.
it.each(runtimes)('files, renames, compacts and forks conversations %s', async (_, connect) => {
  const { person, session } = signInTo(deployment)
  const client = createChatClient(connect(session))
  const stored = deployment.data.chats.start({ title: 'Prices', project_id: null }, person)
  // This is the deployment's own object, so the feedback set through the client shows up on it
  // without another read.
  const message = deployment.data.chats.say(stored, { role: 'user', content: 'Hello' })

  const project = await client.createChatProject('Launch')
  await client.updateChatProject(project.id, { instructions: 'Be brief.' })
  expect(await client.listChatProjects()).toContainEqual({
    id: project.id,
    name: 'Launch',
    instructions: 'Be brief.',
  })
  await client.renameChatConversation(stored.id, 'Price list')
  expect(await client.moveChatConversation(stored.id, project.id)).toMatchObject({
    title: 'Price list',
    project_id: project.id,
  })
  // Narrowed to the new project, the page holds just the conversation moved there.
  const { conversations } = await client.listChatConversationPage({
    limit: 5,
    projectId: project.id,
  })
  expect(conversations).toMatchObject([{ id: stored.id, forks_supported: true }])
  expect(await client.compactChatConversation(stored.id, null)).toMatchObject({
    compaction_state: 'pending',
  })

  await client.setMessageFeedback(stored.id, message.id, 'up')
  expect(message.feedback).toBe('up')
  // The edited message is the first one, so nothing precedes it in the fork and its new text is
  // all that the fork holds.
  const fork = await client.createConversationFork(stored.id, {
    fork_kind: 'edit',
    checkpoint_message_id: message.id,
    edited_message: 'Good morning',
    idempotency_key: stored.id,
  })
  const { messages } = await client.getChatConversation(fork.conversation_id)
  expect(messages).toMatchObject([{ content: 'Good morning' }])
  await client.deleteChatProject(project.id)
  await client.deleteChatConversation(stored.id)
  // A fork has to outlive the conversation that it came from.
  const left = (await client.listChatConversations()).map(({ id }) => id)
  expect(left).toContain(fork.conversation_id)
  expect(left).not.toContain(stored.id)
})

it('changes who approves only while nobody else has', async () => {
  const { person, session } = signInTo(deployment)
  const client = createChatClient(connectAsPage(session))
  const { id } = deployment.data.chats.start({ title: 'Approvals', project_id: null }, person)
  const { signal } = new AbortController()
  // The generation read here goes along with the change and has to be the current one.
  const status = await client.getChatApproveStatus(id, signal)
  const change = {
    approveMode: 'always' as const,
    expectedPolicyGeneration: status.approval_policy_generation,
  }
  await client.updateChatConversationApproveMode(id, change, signal)
  expect(await client.getChatApproveStatus(id, signal)).toMatchObject({ approve_mode: 'always' })
  // The first change moved the policy on, so sending the same generation again is refused with
  // 409.
  const stale = client.updateChatConversationApproveMode(id, change, signal)
  await expect(stale).rejects.toMatchObject({ httpStatus: 409 })
  expect(await client.getAutoReviewStatus()).toMatchObject({ configured: true })
})

it('reads what was done for an answer, page by page', async () => {
  const { person, session } = signInTo(deployment)
  const client = createChatClient(connectAsPage(session))
  // Relies on the sample data: the person needs a conversation with a recorded turn of at least
  // two items, or `has_more` could not be true after a page of one.
  const stored = deployment.data.chats.conversations.find(
    ({ presentations, user_id }) => user_id === person.id && presentations.length > 0,
  )
  const presentationId = stored?.presentations[0]?.presentation_id ?? ''
  const id = stored?.id ?? ''

  const whole = await client.getTurnWorkHistory(id, presentationId)
  const first = await client.getTurnWorkHistory(id, presentationId, { limit: 1 })
  // Without a limit the client asks for up to 100 items, so this page brings the remainder and
  // both together equal the whole.
  const rest = await client.getTurnWorkHistory(id, presentationId, { cursor: first.next_cursor })
  expect([...first.items, ...rest.items]).toEqual(whole.items)
  expect([whole.has_more, first.has_more, first.items.length]).toEqual([false, true, 1])
})

it.each(runtimes)('finds the one conversation beside a document %s', async (_, connect) => {
  const { session } = signInTo(deployment)
  const client = createChatClient(connect(session))
  const path = 'engineering/Notes/Supplier call.md'
  const { id } = await client.resolveScopedChatConversation(path, 20)
  // Asking again for the same path must find the conversation made by the first call, not start a
  // second one.
  expect(await client.resolveScopedChatConversation(path, 20)).toMatchObject({ id })
  const allowed = { allowed_efforts: deployment.settings.reasoningEfforts }
  expect(await client.getChatReasoningCapabilities(id)).toEqual(allowed)
  // Null asks on behalf of a conversation that does not exist yet.
  expect(await client.getChatReasoningCapabilities(null)).toEqual(allowed)
})

it('says no to a proposal without the binding that only a yes needs', async () => {
  const { person, session } = signInTo(deployment)
  const client = createChatClient(connectAsPage(session))
  const stored = deployment.data.chats.start({ title: 'Proposals' }, person)
  // The slash would split the request's path if the id went into it unescaped, and the decision
  // would miss its proposal.
  propose(deployment, stored, 'trash').proposal.id = 'p/1'
  const { binding, proposal } = propose(deployment, stored, 'write')
  // Also narrows the type, as `propose` may answer without a binding.
  if (!binding) throw new Error('A plan has a binding')
  await client.decideChangeProposal(stored.id, 'p/1', { decision: 'deny' })
  await client.decideChangeProposal(stored.id, proposal.id, {
    decision: 'allow',
    native_main_binding: binding,
  })
  expect(stored.pending_proposals).toEqual([])
  // Picks the two decisions out of the traffic in the order they were sent; the denial's body must
  // hold nothing besides the decision.
  const sent = deployment.traffic.requests.filter(({ path }) => path.endsWith('/decision'))
  expect(sent.map(({ body }) => body)).toEqual([
    { decision: 'deny' },
    { decision: 'allow', native_main_binding: binding },
  ])
})

it('changes of a project only what it is told', async () => {
  const { session } = signInTo(deployment)
  const client = createChatClient(connectAsPage(session))
  const { id } = await client.createChatProject('Fair')
  expect(await client.updateChatProject(id, { name: 'Trade fair' })).toMatchObject({
    name: 'Trade fair',
  })
  // Forgets the requests made so far, so that the last check sees just what the empty patch would
  // have sent.
  deployment.traffic.clear()
  // The method is async, so the error arrives as a rejection and not as a throw at the call.
  await expect(client.updateChatProject(id, {})).rejects.toThrow(
    'updateChatProject: patch must set `name` and/or `instructions`.',
  )
  expect(deployment.traffic.requests).toEqual([])
})
