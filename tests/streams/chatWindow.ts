/*
 * Joins the chat controllers to a signed-in test person, so that a test can act as one window
 * without rendering anything. Each call builds its own controllers around one connection and one
 * status store; several windows of a test share what the person's context holds, and the drafts if
 * the same ones are passed in. The thread on screen is looked up through the chat store's active
 * key.
 */
import type { LoomwellBridge } from '@shared/bridge'
import {
  createChatProjectController,
  createChatThreadController,
  createReasoningEffort,
  type ChatThreadController,
} from '@renderer/features/chat'
import { createDocumentReader } from '@renderer/features/documents'
import type { Drafts } from '@renderer/services/drafts/createDrafts'
import { testConnection } from '@renderer/services/session/testing/signIn'
import { createWorkspaceStatus } from '@renderer/services/workspace/workspaceStatus'
import type { SignedIn } from './signedIn'

/** The main chat of one window, with what stands around it. */
export function openChatWindow(
  { context }: SignedIn,
  bridge?: Pick<LoomwellBridge, 'localBridge'>,
  drafts?: Drafts,
) {
  const connection = testConnection(context.session, context)
  const status = createWorkspaceStatus()
  const ports = { connection: () => connection, status, navigate: () => undefined, bridge }
  const documentReader = createDocumentReader({ ...ports, activeChatKey: () => null })
  const project = createChatProjectController({ ...ports, ...documentReader })
  const reasoning = createReasoningEffort(ports)
  const chat = createChatThreadController({
    ...ports,
    project,
    documentReader,
    reasoning,
    drafts,
    // Frames follow the test clock, 16 ms apart, so text that waits for a frame appears only as
    // the test lets time pass.
    nextFrame: (run) => context.clock.after(16, run),
  })
  // Puts a thread on screen from the start, which threadOnScreen needs in order not to throw.
  chat.startNewChat()
  return { chat, project, reasoning, error: () => status.store.getState().error }
}

/**
 * Gives the thread as the store holds it at this moment. Ask again after each step, as a kept
 * result may be out of date.
 */
export function threadOnScreen({ store }: ChatThreadController) {
  const { activeChatKey, chatThreads } = store.getState()
  const thread = chatThreads.get(activeChatKey ?? '')
  if (!thread) throw new Error('No thread is on screen.')
  return thread
}
