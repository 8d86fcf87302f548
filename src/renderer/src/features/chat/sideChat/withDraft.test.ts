/*
 * Sends a message with a file while the deployment is down, closes the page, restarts the program
 * and expects the file among the attachments of the newly opened chat.
 */
import { expect, it } from 'vitest'
import { atEnd } from '@shared/testing/atEnd'
import { startDeployment } from '@shared/testing/startDeployment'
import { createTestClock } from '@shared/testing/testClock'
import { createWindowedProgram } from '@renderer/services/drafts/testing/windowedProgram'
import { signInTo, testConnection } from '@renderer/services/session/testing/signIn'
import { createScopedChats } from './createScopedChats'

const DOCUMENT = 'engineering/Notes/Supplier call.md'

it('brings a message back with its files when the program ends before the deployment has taken it', async () => {
  const deployment = await startDeployment()
  const { session } = signInTo(deployment)
  const program = createWindowedProgram(createTestClock(), [session.instanceId ?? session.apiBase])
  atEnd(() => program.end())
  function openChat() {
    const { close, drafts } = program.openPage()
    drafts.enter(session)
    // Never runs the callback it is given and returns a cancel function that does nothing.
    const nextFrame = () => () => undefined
    const chats = createScopedChats(testConnection(session), { drafts, nextFrame })
    return { close, chat: chats.getOrCreateScopedChatSession(DOCUMENT) }
  }
  const { chat, close } = openChat()
  chat.start()
  // The chat must have been resolved before the deployment goes down, as becoming ready needs its
  // answer.
  await expect.poll(() => chat.store.getState().status).toBe('ready')
  await deployment.goDown()
  const filename = 'Offer.pdf'
  const file = { status: 'ready', path: filename, filename, content_type: 'a/b', size_bytes: 1 }
  chat.submit('Compare them', [{ ...file, kind: 'file_asset', file_id: '1', pointer_id: '1' }])
  // Lets promise callbacks that are already queued run before the page closes.
  await new Promise((resolve) => setImmediate(resolve))
  close()
  program.restart()
  // The second page finds the file through the same document path and session.
  const { attachments } = openChat().chat
  await expect.poll(attachments.read).toMatchObject([{ filename, status: 'ready' }])
})
