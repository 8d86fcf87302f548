import type { SampleDeployment } from '@loomwell/sample-deployment'
import { createTestClock, type TestClock } from '@shared/testing/testClock'
import { startDeployment } from '@shared/testing/startDeployment'
import { beforeEach, expect, it, vi } from 'vitest'
import type { NotificationFollowUpResult } from '@renderer/features/chat'
import {
  signInTo,
  testConnection,
  type SignedInPerson,
} from '@renderer/services/session/testing/signIn'
import { createConversationPreview } from './createConversationPreview'

let deployment: SampleDeployment
let maria: SignedInPerson
let clock: TestClock
beforeEach(async () => {
  deployment = await startDeployment()
  maria = signInTo(deployment)
  clock = createTestClock(Date.now())
  vi.spyOn(console, 'warn').mockImplementation(() => undefined)
})

type Submit = () => Promise<NotificationFollowUpResult>

function openPreview(submit: Submit) {
  const conversation = deployment.data.chats.start({ title: 'Prices' }, maria.person)
  const preview = createConversationPreview({
    connection: testConnection(maria.session, { clock }),
    conversationId: conversation.id,
    submit,
  })
  const close = preview.start()
  const say = (role: 'user' | 'assistant', turn_id: string) =>
    deployment.data.chats.say(conversation, { role, content: 'Words', turn_id })
  const later = async (isSo: () => boolean) => {
    await vi.waitFor(async () => {
      await clock.advance(500)
      expect(isSo()).toBe(true)
    })
  }
  return { conversation, say, preview, state: preview.store.getState, close, later }
}

const accepted = (turnId: string): NotificationFollowUpResult => ({
  status: 'started',
  turnId,
  completion: Promise.resolve({ turnId }),
})

it('waits for the answer to a reply, and takes no second one meanwhile', async () => {
  const submit = vi.fn<Submit>(() => Promise.resolve(accepted('turn-1')))
  const { preview, say, state, later } = openPreview(submit)
  await later(() => state().status === 'ready')
  const onTaken = vi.fn()
  expect(await preview.sendFollowUp(' Why? ', onTaken)).toBe(true)
  expect(onTaken).toHaveBeenCalledOnce()
  expect(await preview.sendFollowUp('Why?', onTaken)).toBe(false)
  expect(submit).toHaveBeenCalledOnce()

  say('user', 'turn-1')
  await later(() => state().messages.length === 1)
  expect(state().isPending).toBe(true)
  say('assistant', 'turn-1')
  await later(() => !state().isPending)
  expect(state()).toMatchObject({ isReplied: false, failure: null })
})

it('lets people write on while an answer takes long, and shows it all the same', async () => {
  const { conversation, preview, say, state, later } = openPreview(() =>
    Promise.resolve(accepted('turn-1')),
  )
  await later(() => state().status === 'ready')
  await preview.sendFollowUp('Why?', () => undefined)
  await clock.advance(31_000)
  await later(() => !state().isPending)
  expect(state().isReplied).toBe(true)
  conversation.active_turn = {
    turn_id: 'turn-1',
    status: 'awaiting_approval',
    resume_from_seq: 0,
    presentation_id: '',
  }
  await later(() => state().awaitsApproval)
  conversation.active_turn = null
  say('assistant', 'turn-1')
  await later(() => state().messages.length === 1 && !state().isReplied)
  expect(state().awaitsApproval).toBe(false)
})

it('still says that an answer is awaited when the preview is opened again', async () => {
  const { conversation, preview, say, state, later, close } = openPreview(() =>
    Promise.reject(new Error('Nothing is said here.')),
  )
  await later(() => state().status === 'ready')
  close()
  const turn = { status: 'running', resume_from_seq: 0, presentation_id: '' }
  conversation.active_turn = { ...turn, turn_id: 'turn-1' }
  preview.start()
  await later(() => state().isReplied)
  say('assistant', 'turn-1')
  conversation.active_turn = null
  await later(() => !state().isReplied)
  expect(state().messages).toHaveLength(1)
})

it('keeps a reply that was refused, and one that arrives after the preview was closed is done', async () => {
  let settle = { resolve: (_: NotificationFollowUpResult) => {}, reject: (_: Error) => {} }
  const { preview, state, later, close } = openPreview(
    () => new Promise((resolve, reject) => (settle = { resolve, reject })),
  )
  await later(() => state().status === 'ready')
  const onTaken = vi.fn()
  const refused = preview.sendFollowUp('Why?', onTaken)
  settle.reject(new Error('The conversation is closed.'))
  expect(await refused).toBe(false)
  expect(onTaken).not.toHaveBeenCalled()
  expect(state()).toMatchObject({ isPending: false, failure: expect.any(String) as string })

  const late = preview.sendFollowUp('Why?', onTaken)
  close()
  settle.resolve(accepted('turn-2'))
  expect(await late).toBe(true)
  expect(onTaken).toHaveBeenCalledOnce()
})

it('shows a conversation as soon as the deployment is back', async () => {
  deployment.faults.add({ path: /chat-conversations/, answer: { status: 503 }, times: 2 })
  const { state, later } = openPreview(() => Promise.resolve(accepted('turn-1')))
  await expect.poll(() => state().status).toBe('error')
  await later(() => state().status === 'ready')
  expect(state().title).toBe('Prices')
})
