/*
 * Checks the fork origin against a started test deployment, through a signed-in session and its
 * chat client. One parent is forked as a checkpoint and as an edit, then deleted, so the later
 * steps depend on the earlier ones.
 */
import { createChatClient } from '@renderer/services/loomwell/chats/chatClient'
import { connectAsPage, signInTo } from '@renderer/services/session/testing/signIn'
import { expect, it } from 'vitest'
import { startDeployment } from '@shared/testing/startDeployment'
import { readForkOrigin } from './forkOrigin'

it('finds where a fork parts from its parent, also when that is gone', async () => {
  const deployment = await startDeployment()
  const { session, person } = signInTo(deployment)
  const client = createChatClient(connectAsPage(session))
  const parent = deployment.data.chats.conversations.find(
    ({ user_id, presentations }) => user_id === person.id && presentations.length > 0,
  )
  const answer = parent?.presentations[0]?.assistant_message_id ?? ''
  const originOf = (id: string) => readForkOrigin(client, id, session.signal)
  // The key is made from the kind, so the checkpoint fork and the edit fork don't share one.
  const fork = (kind: object) =>
    client.createConversationFork(parent?.id ?? '', {
      checkpoint_message_id: answer,
      idempotency_key: JSON.stringify(kind),
      fork_kind: 'checkpoint',
      ...kind,
    })

  const { conversation_id } = await fork({})
  const copied = deployment.data.chats.conversations.find(({ id }) => id === conversation_id)
  // The anchor is a message of the fork, not the parent's answer that was given as the checkpoint.
  const origin = {
    anchorMessageId: copied?.messages.at(-1)?.id,
    parentConversationId: parent?.id,
    parentTitle: parent?.title,
  }
  expect(await originOf(conversation_id)).toEqual(origin)
  expect(await originOf(parent?.id ?? '')).toBeNull()
  const edited = await fork({ fork_kind: 'edit', edited_message: 'Again' })
  expect(await originOf(edited.conversation_id)).toBeNull()

  // A title of its own shows that the fork's title, not the parent's, is used after the deletion.
  if (copied) copied.title = 'What if'
  await client.deleteChatConversation(parent?.id ?? '')
  expect(await originOf(conversation_id)).toEqual({
    ...origin,
    parentConversationId: null,
    parentTitle: 'What if',
  })
})
