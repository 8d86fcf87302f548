/*
 * Tests forking and rating against a test deployment whose faults can refuse a request or cut off
 * its answer. The deployment is shared by the tests, while each call of `read` creates fresh
 * actions with a store and fork keys of their own.
 */
import { expect, it, vi } from 'vitest'
import { startDeployment } from '@shared/testing/startDeployment'
import { until } from '@renderer/kit/lib/until'
import { signInTo, testConnection } from '@renderer/services/session/testing/signIn'
import { createOwnAttachments } from '../composer/attachments/attachmentStores'
import { createMessageActions } from './createMessageActions'

const deployment = await startDeployment()

/** Somebody who reads an answer of a conversation that the team had before. */
function read() {
  // More than three messages are asked for, and the error below makes missing test data fail
  // loudly.
  const conversation = deployment.data.chats.conversations.find(
    ({ messages }) => messages.length > 3,
  )
  const answer = conversation?.messages.findLast(({ role }) => role === 'assistant')
  if (!conversation || !answer) throw new Error('Nobody has talked here.')
  const openConversation = vi.fn()
  const actions = createMessageActions({
    connection: testConnection(signInTo(deployment).session),
    attachments: { addImage: () => Promise.reject(new Error('The image is gone')) },
    conversationId: () => conversation.id,
    composerFiles: createOwnAttachments,
    openConversation,
  })
  return { actions, answer, conversation, openConversation }
}

it('forks a conversation once, however often somebody presses', async () => {
  const { actions, answer, conversation, openConversation } = read()
  // The first call sets `isForking` before it waits for anything, so the second one finds it set
  // and returns false without a request.
  const results = await Promise.all([actions.fork(answer.id), actions.fork(answer.id)])
  expect(results).toEqual([true, false])
  expect(openConversation).toHaveBeenCalledOnce()

  deployment.faults.add({ path: /forks$/, answer: { status: 500 } })
  expect(await actions.fork(answer.id)).toBe(false)
  expect(actions.store.getState()).toMatchObject({
    failedForkOf: conversation.id,
    isForking: false,
  })
})

it('forks a conversation once when the answer got lost and somebody tries again at once', async () => {
  const { actions, answer, conversation } = read()
  const forks = () =>
    deployment.data.chats.conversations.filter(
      ({ parent_conversation_id }) => parent_conversation_id === conversation.id,
    ).length
  // Forks are counted relative to this number, because earlier tests may have left some in the
  // shared deployment.
  const before = forks()
  deployment.faults.add({ path: /forks$/, cut: 'answer' })
  // The server has made the fork, but its answer is lost, so the caller sees a failure. The next
  // call sends the same key and gets that fork instead of another: one more in all.
  expect(await actions.fork(answer.id)).toBe(false)
  expect(await actions.fork(answer.id)).toBe(true)
  expect(forks()).toBe(before + 1)

  deployment.faults.add({ path: /forks$/, cut: 'answer' })
  await actions.fork(answer.id)
  // Leaving gives up the key of the lost attempt. The fork before it is the second and the one
  // after it the third, hence `before + 3`.
  actions.leaveConversation()
  expect(await actions.fork(answer.id)).toBe(true)
  expect(forks()).toBe(before + 3)
})

it('shows a rating at once, and the stored one again when it was not kept', async () => {
  const { actions, answer } = read()
  deployment.faults.add({ path: /feedback$/, answer: { status: 500 } })
  actions.rate(answer.id, 'down')
  // Checked without waiting, since the rating is set before the request is answered.
  expect(actions.store.getState().ratings.get(answer.id)).toBe('down')
  // The entry is removed rather than set to null, which lets the stored rating show through.
  await until(actions.store, ({ ratings }) => !ratings.has(answer.id))
})
