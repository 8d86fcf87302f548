/*
 * Takes one staged draft through signing, attaching and detaching against a sample deployment,
 * once for each of the `runtimes`. Each change has to pass on the draft that an earlier one
 * answered, because its revision decides whether the deployment accepts the change.
 */
import { startDeployment } from '@shared/testing/startDeployment'
import { expect, it } from 'vitest'
import { signInTo } from '../../session/testing/signIn'
import { runtimes } from '../testing/runtimes'
import { createEmailDraftClient } from './emailDraftClient'

it.each(runtimes)('files and signatures change the draft, %s', async (_, connect) => {
  const deployment = await startDeployment()
  const { person, session } = signInTo(deployment)
  const { id: conversation_id } = deployment.data.chats.start({ title: 'Samples' }, person)
  // The slash in the ID shows whether the client encodes it in paths.
  deployment.data.emailDrafts.push({
    id: 'draft/1',
    user_id: person.id,
    conversation_id,
    provider: 'gmail',
    status: 'staged',
    revision: 1,
    to: [],
    cc: [],
    bcc: [],
    subject: '',
    bodyMarkdown: '',
    signatureState: 'unavailable',
    attachments: [],
  })
  const client = createEmailDraftClient(connect(session), conversation_id)
  const [draft] = await client.list()
  if (!draft) throw new Error('There is a draft.')
  const signed = await client.refreshSignature(draft)
  const file = new File(['%PDF'], 'Prices "new".pdf')
  const added = await client.attach(signed, file, 'upload')
  // The same upload ID again answers the first result, although `signed` is outdated by now.
  expect(await client.attach(signed, file, 'upload')).toEqual(added)
  // Signing makes revision 1 into 2 and attaching makes it 3; the repeated upload adds nothing.
  // The four bytes are those of `%PDF`.
  expect(added).toMatchObject({
    revision: '3',
    signatureState: 'ready',
    attachments: [{ filename: 'Prices "new".pdf', sizeBytes: 4 }],
  })
  const removed = await client.detach(added, added.attachments[0]?.id ?? '')
  expect(removed.attachments).toEqual([])
  // `added` still has the revision from before the detachment.
  await expect(client.detach(added, 'other')).rejects.toMatchObject({
    code: 'draft_revision_conflict',
  })
})
