import type { SampleDeployment } from '@loomwell/sample-deployment'
import { beforeEach, expect, it } from 'vitest'
import { startDeployment } from '@shared/testing/startDeployment'
import { UNFILED } from './chatThread'
import {
  signInTo,
  testConnection,
  type SignedInPerson,
} from '@renderer/services/session/testing/signIn'
import { createDocumentReader } from '@renderer/features/documents/reader/createDocumentReader'
import { createWorkspaceStatus } from '@renderer/services/workspace/workspaceStatus'
import { createChatProjectController } from './createChatProjectController'
import { createReasoningEffort } from '../reasoningEffort'
import { createChatThreadController } from './createChatThreadController'

let deployment: SampleDeployment
let maria: SignedInPerson
beforeEach(async () => {
  deployment = await startDeployment()
  deployment.data.chats.conversations.length = 0
  maria = signInTo(deployment)
})

const store = (title: string, project_id: string | null = null) =>
  deployment.data.chats.start({ title, project_id }, maria.person)

function openChats() {
  const connection = testConnection(maria.session)
  const status = createWorkspaceStatus()
  const visited: unknown[] = []
  const ports = {
    connection: () => connection,
    status,
    navigate: (address: unknown) => void visited.push(address),
  }
  const documentReader = createDocumentReader({ ...ports, activeChatKey: () => null })
  const project = createChatProjectController({ ...ports, ...documentReader })
  const chat = createChatThreadController({
    ...ports,
    project,
    documentReader,
    reasoning: createReasoningEffort(ports),
  })
  return { chat, documentReader, project, status, visited, state: chat.store.getState }
}

const listRequests = () => deployment.traffic.to('GET', '/v1/chat-conversations')

it('shows as much of each group after a refresh as before', async () => {
  const { chat, state } = openChats()
  for (let index = 0; index < 12; index += 1) store(`Chat ${index}`)
  await chat.refreshChatConversations()
  expect(state().chatConversations).toHaveLength(5)
  await chat.loadMoreChatConversations(UNFILED)
  expect(state().chatConversations).toHaveLength(10)
  const before = listRequests().length

  store('Written elsewhere')
  await chat.refreshChatConversations()
  expect(state().chatConversations).toHaveLength(10)
  expect(listRequests()).toHaveLength(before + 2)

  await chat.loadMoreChatConversations(UNFILED)
  expect(new Set(state().chatConversations.map(({ title }) => title)).size).toBe(13)
  expect(state().chatConversationNextCursors.get(UNFILED)).toBeNull()
})

it('takes back its own failure once the list is there, and no other', async () => {
  const { chat, status } = openChats()
  const answer = { status: 500, body: { message: 'Out of order' } }
  deployment.faults.add({ path: '/v1/chat-conversations', answer, times: 2 })
  const error = () => status.store.getState().error
  await chat.refreshChatConversations()
  expect(error()).toBe('Server Error: Out of order')
  await chat.refreshChatConversations()
  await chat.refreshChatConversations()
  expect(error()).toBe('')

  deployment.faults.add({ path: '/v1/chat-conversations', answer })
  await chat.refreshChatConversations()
  status.showError('The file is too large.')
  await chat.refreshChatConversations()
  expect(error()).toBe('The file is too large.')
})

it('leaves a conversation where the last move put it, or where it was when that fails', async () => {
  const { chat, project, state, status } = openChats()
  const { id } = store('Prices')
  await Promise.all([chat.refreshChatConversations(), project.refreshChatProjects()])
  const [first, second] = project.store.getState().chatProjects.map((each) => each.id)
  if (!first || !second) throw new Error('The sample needs two projects.')
  const placed = () => state().chatConversations.find((each) => each.id === id)?.project_id

  deployment.faults.add({ method: 'PATCH', delayMs: 50 })
  const slow = chat.moveConversation(id, first)
  expect(placed()).toBe(first)
  await chat.moveConversation(id, second)
  await slow
  expect(placed()).toBe(second)

  deployment.faults.add({ method: 'PATCH', answer: { status: 403, body: { message: 'No' } } })
  await chat.moveConversation(id, null)
  expect(placed()).toBe(second)
  expect(status.store.getState().error).toBe('Server Error: No')
})

it('leaves a conversation where the deployment has it when two quick moves both fail', async () => {
  const { chat, project, state } = openChats()
  const { id } = store('Prices')
  await Promise.all([chat.refreshChatConversations(), project.refreshChatProjects()])
  const [first, second] = project.store.getState().chatProjects.map((each) => each.id)
  const answer = { status: 403, body: { message: 'No' } }
  deployment.faults.add({ method: 'PATCH', answer, times: 2, delayMs: 20 })
  await Promise.all([
    chat.moveConversation(id, first ?? null),
    chat.moveConversation(id, second ?? null),
  ])
  expect(state().chatConversations).toMatchObject([{ id, project_id: null }])
})

it('keeps what was done to the list while it was being read', async () => {
  const { chat, state } = openChats()
  const [renamed, deleted] = [store('Prices'), store('Photos')]
  await chat.refreshChatConversations()
  const body = { conversations: state().chatConversations, pages: [] }
  const path = '/v1/chat-conversations'
  deployment.faults.add({ path, delayMs: 100, answer: { status: 200, body } })
  const refresh = chat.refreshChatConversations()
  await chat.renameConversation(renamed.id, 'Reseller prices')
  await chat.deleteConversation(deleted.id)
  await refresh
  expect(state().chatConversations.map(({ title }) => title)).toEqual(['Reseller prices'])
})

it('reads a chat again that nobody has looked at for long, and forgets nothing that was typed', async () => {
  const { chat, state } = openChats()
  const thread = (id: string) =>
    [...state().chatThreads.values()].find(({ conversationId }) => conversationId === id)
  const [read, begun, ...others] = Array.from({ length: 23 }, (_, at) => store(`Chat ${at}`).id)
  if (!read || !begun) throw new Error('There are too few chats.')
  await chat.openChatConversation(read)
  await chat.openChatConversation(begun)
  chat.setComposerDraft(state().activeChatKey ?? '', 'What if')
  for (const id of others) await chat.openChatConversation(id)
  expect(thread(read)).toBeUndefined()
  expect(thread(begun)?.draft).toBe('What if')
  await chat.openChatConversation(read)
  expect(thread(read)).toMatchObject({ isRead: true, status: 'idle' })
})

it('goes on with a new chat in the same project when the one on screen is deleted, on whichever page', async () => {
  const { chat, project, state, visited } = openChats()
  await project.createProject('alpha')
  const [{ id: projectId } = { id: '' }] = project.store.getState().chatProjects
  const conversation = store('Prices', projectId)
  await chat.refreshChatConversations()
  await chat.openChatConversation(conversation.id)
  expect(state().chatThreads.get(state().activeChatKey ?? '')).toMatchObject({
    conversationId: conversation.id,
    projectTarget: projectId,
  })

  visited.length = 0
  await chat.deleteConversation(conversation.id)
  expect(visited).toEqual([])
  expect(state().chatConversations).toEqual([])
  expect(state().chatThreads.get(state().activeChatKey ?? '')).toMatchObject({
    conversationId: null,
    projectTarget: projectId,
  })

  const kept = store('Photos', projectId)
  await chat.refreshChatConversations()
  await project.deleteChatProject(projectId)
  expect(state().chatConversations).toMatchObject([{ id: kept.id, project_id: null }])
  expect(project.store.getState().activeChatProjectTarget).toBe(UNFILED)
})

it('keeps what is written while a chat is being read with that chat', async () => {
  const { chat, state, status } = openChats()
  const { id } = store('Prices')
  const before = chat.startNewChat()
  chat.setComposerDraft(before, 'Half a thought')
  const path = `/v1/chat-conversations/${id}`
  deployment.faults.add({ path, delayMs: 30, answer: { status: 500, body: { message: 'Busy' } } })
  const opened = chat.openChatConversation(id)
  const key = state().activeChatKey ?? ''
  chat.setComposerDraft(key, 'A lower price')
  await opened
  expect(status.store.getState().error).toBe('Server Error: Busy')

  await chat.retryOpening()
  expect(status.store.getState().error).toBe('')
  expect(state().activeChatKey).toBe(key)
  expect(state().chatThreads.get(key)).toMatchObject({ conversationId: id, draft: 'A lower price' })
  expect(state().chatThreads.get(before)?.draft).toBe('Half a thought')
})

it('does not call back a person who went on to another chat while one was loading', async () => {
  const { chat, state } = openChats()
  const { id } = store('Prices')
  deployment.faults.add({ path: `/v1/chat-conversations/${id}`, delayMs: 30 })
  const opened = chat.openChatConversation(id)
  const key = chat.startNewChat()
  chat.setComposerDraft(key, 'Something else')
  await opened
  expect(state().activeChatKey).toBe(key)
})

it('keeps the document open that somebody reads while they begin the first chat', async () => {
  const { chat, documentReader, state } = openChats()
  const shown = () => documentReader.store.getState().documentReader
  await documentReader.openLoomwellPath('engineering/Launch/Launch plan.md')
  await expect.poll(() => shown().status).toBe('ready')
  const plan = shown()
  chat.setComposerDraft(state().fallbackComposerChatKey, 'W')
  expect(shown()).toBe(plan)
  const first = state().activeChatKey
  chat.startNewChat()
  expect(shown().status).toBe('closed')
  if (first) documentReader.switchDocumentReaderToChat(first)
  expect(shown()).toBe(plan)
})
