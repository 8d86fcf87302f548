/*
 * Checks that a JSON answer without a text id, such as a maintenance notice, makes the
 * conversation read reject.
 */
import { expect, it } from 'vitest'
import { createChatStreamReads } from './deploymentReads'

const { signal } = new AbortController()
const answering = (answer: unknown) => ({ fetchLoomwellJson: () => Promise.resolve(answer) })

it('takes nothing but a conversation for one', async () => {
  const reads = createChatStreamReads(answering({ detail: 'Maintenance' }))
  await expect(reads.conversation('C', signal)).rejects.toThrow('another record')
})
