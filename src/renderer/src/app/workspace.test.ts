import type { SampleDeployment } from '@loomwell/sample-deployment'
import type { ChatCompletionClick, LoomwellBridge } from '@shared/bridge'
import { beforeEach, expect, it } from 'vitest'
import { startDeployment } from '@shared/testing/startDeployment'
import { activeConversationId } from '@renderer/features/chat'
import { visibleChatConversations } from '@renderer/features/chat/threads/conversationRows'
import { signInTo, testConnection } from '@renderer/services/session/testing/signIn'
import { createWorkspace, type Workspace } from './workspace'

const PLAN = 'engineering/Launch/Launch plan.md'

let northlight: SampleDeployment
let harbour: SampleDeployment
let workspace: Workspace

beforeEach(async () => {
  ;[northlight, harbour] = await Promise.all([startDeployment(), startDeployment()])
  workspace = createWorkspace({
    connect: testConnection,
    hasLists: true,
    navigate: () => undefined,
    bridge,
  })
})

/** What the program tells of a notice that somebody clicked. */
let click = (_click: ChatCompletionClick) => {}
const bridge = {
  app: {
    onChatCompletionClick(listener: typeof click) {
      click = listener
      return () => undefined
    },
  },
} as LoomwellBridge

/** Ends the session before, as the window does when it leaves it. */
let leave = () => {}
function signIn(deployment: SampleDeployment, person = 0) {
  leave()
  const { session, end } = signInTo(deployment, person)
  leave = end
  workspace.enter(session)
}

function signOut() {
  leave()
  workspace.enter(null)
}

function composerDraft() {
  const { activeChatKey, chatThreads } = workspace.chat.store.getState()
  return (activeChatKey && chatThreads.get(activeChatKey)?.draft) ?? ''
}
const onScreen = () => ({
  draft: composerDraft(),
  project: workspace.project.store.getState().activeChatProjectTarget,
  document: workspace.documentReader.store.getState().documentReader.path,
})
const nothing = { draft: '', project: null, document: null }

const write = (draft: string) =>
  workspace.chat.setComposerDraft(workspace.chat.startNewChat(), draft)

it('brings back what a person had open on a deployment, and never shows it to another', async () => {
  signIn(northlight)
  await expect.poll(() => workspace.project.store.getState().chatProjects.length).toBeGreaterThan(0)
  const [project] = workspace.project.store.getState().chatProjects
  workspace.project.selectChatProjectTarget(project?.id ?? null)
  write('Ask Ines about the plug')
  void workspace.documentReader.openLoomwellPath(PLAN)
  const reader = () => workspace.documentReader.store.getState().documentReader
  await expect.poll(() => reader().status).toBe('ready')
  const left = onScreen()
  expect(left).toEqual({
    draft: 'Ask Ines about the plug',
    project: project?.id,
    document: PLAN,
  })

  signIn(harbour)
  expect(onScreen()).toEqual(nothing)
  write('Ships in March')
  signIn(northlight)
  expect(onScreen()).toEqual(left)

  // The deployment ended the sign-in while another was on screen.
  signIn(harbour)
  signOut()
  expect(onScreen()).toEqual(nothing)
  signIn(harbour, 1)
  expect(onScreen()).toEqual(nothing)
  signIn(harbour)
  expect(composerDraft()).toBe('Ships in March')
})

it('drops what a deployment answers after its window has left', async () => {
  northlight.faults.add({ path: /chat-conversations|chat-projects/, delayMs: 60, times: 9 })
  harbour.data.chats.conversations.length = 0
  harbour.data.chats.projects.length = 0
  signIn(northlight)
  signIn(harbour)
  const answered = () => northlight.traffic.to('GET', '/v1/chat-projects').at(-1)?.status
  await expect.poll(answered).toBe(200)
  await new Promise(setImmediate)
  expect(workspace.chat.store.getState().chatConversations).toEqual([])
  expect(workspace.project.store.getState().chatProjects).toEqual([])
  expect(workspace.status.store.getState()).toEqual({ pending: 0, error: '' })
})

it('leaves a running chat, its queue and one that is being opened with their deployment', async () => {
  const { chat } = workspace
  const thread = () => {
    const { activeChatKey, chatThreads } = chat.store.getState()
    return chatThreads.get(activeChatKey ?? '')
  }
  signIn(northlight)
  const key = chat.startNewChat()
  chat.submitChat({ text: 'A long guide' })
  chat.submitChat({ text: 'help' })
  await expect.poll(() => thread()?.conversationId).toBeTruthy()
  const running = thread()?.conversationId ?? ''
  const [other] = northlight.data.chats.conversations
  const path = `/v1/chat-conversations/${other?.id}`
  northlight.faults.add({ path, delayMs: 60 })
  void chat.openChatConversation(other?.id ?? '')
  void chat.openChatConversation(running)

  signIn(harbour)
  await expect.poll(() => northlight.traffic.to('GET', path).at(-1)?.status).toBe(200)
  await new Promise(setImmediate)
  expect([...chat.store.getState().chatThreads.keys()]).toEqual([])

  signIn(northlight)
  expect(thread()?.key).toBe(key)
  await expect.poll(() => thread()?.status).toBe('streaming')
  expect(thread()?.queuedMessages).toHaveLength(1)
  expect(harbour.traffic.requests.filter(({ status }) => status !== 200)).toEqual([])
})

it('lists a chat that nobody has sent yet', () => {
  signIn(northlight)
  write('What is  still\nopen?')
  const { chatThreads, activeChatKey } = workspace.chat.store.getState()
  expect(visibleChatConversations(chatThreads, [], Date.now())).toMatchObject([
    { id: activeChatKey, title: 'What is still open?' },
  ])
})

it('keeps to the efforts that the deployment allows', async () => {
  northlight.settings.reasoningEfforts = ['none', 'medium']
  signIn(northlight)
  const { store, setReasoningEffort } = workspace.reasoning
  expect(store.getState()).toMatchObject({ reasoningCapabilitiesPending: true })
  await expect.poll(() => store.getState().reasoningEffort).toBe('medium')
  expect(store.getState().allowedReasoningEfforts).toEqual(['none', 'medium'])

  setReasoningEffort('none')
  northlight.settings.reasoningEfforts = []
  const [conversation] = northlight.data.chats.conversations
  await workspace.chat.openChatConversation(conversation?.id ?? '')
  await expect.poll(() => store.getState().reasoningCapabilitiesPending).toBe(false)
  expect(store.getState()).toMatchObject({ reasoningEffort: 'none' })
  expect(store.getState().allowedReasoningEfforts).toHaveLength(5)
})

it('opens the chat of a clicked notice for the person whose chat it is', () => {
  const conversation = northlight.data.chats.conversations.find(
    ({ user_id }) => user_id === northlight.data.people[0]?.id,
  )
  const conversationId = conversation?.id ?? ''
  const opened = () => activeConversationId(workspace.chat.store.getState())
  const notice = {
    conversationId,
    accessToken: 'renewed since',
    instanceId: northlight.origin,
    userId: northlight.data.people[0]?.id ?? '',
  }
  click(notice)
  signIn(northlight)
  expect(opened()).toBe(conversationId)

  signIn(harbour)
  click(notice)
  signIn(northlight, 1)
  expect(opened()).toBeNull()
})
