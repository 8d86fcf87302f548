/*
 * Runs the attachment queue against a test deployment and checks the chips of a message as well as
 * the requests that arrived. `compose` joins a store and a queue, and `settled` waits until no
 * chip is uploading. The deployment is shared by the tests and its traffic is cleared before each,
 * so the counts of requests belong to one test.
 */
import { until } from '@renderer/kit/lib/until'
import { signInTo, testConnection } from '@renderer/services/session/testing/signIn'
import { startDeployment } from '@shared/testing/startDeployment'
import { createTestClock, type TestClock } from '@shared/testing/testClock'
import { MAX_UPLOAD_BYTES } from '@shared/uploadLimits'
import { beforeEach, expect, it, vi } from 'vitest'
import { createOwnAttachments } from './attachmentStores'
import { createAttachmentQueue } from './createAttachmentQueue'
import { readyAttachments, reduceAttachments } from './reduceAttachments'

const deployment = await startDeployment()
beforeEach(() => deployment.traffic.clear())

const UPLOADS = '/v1/chat/uploads'
/** What the deployment has read; it says nothing of requests that went wrong. */
const sentKeys = () =>
  deployment.traffic
    .to('POST', UPLOADS)
    .flatMap(({ body }) => JSON.stringify(body ?? '').match(/[0-9a-f-]{36}/) ?? [])

function signIn() {
  const { session, end } = signInTo(deployment)
  return { connection: testConnection(session), end }
}

/**
 * Null stands for nobody signed in; leaving the argument out signs in anew. Without a clock the
 * queue runs on the system's.
 */
function compose(
  connection = signIn().connection as ReturnType<typeof testConnection> | null,
  clock?: TestClock,
) {
  const message = createOwnAttachments()
  const queue = createAttachmentQueue({ connection: () => connection, clock })
  const settled = async () => {
    await until(message.store, (list) => list.every(({ status }) => status !== 'uploading'))
    return message.read().map(({ status, error }) => (error ? `${status}: ${error}` : status))
  }
  return { message, queue, settled }
}
/**
 * The size is only claimed: the content stays three bytes, so a file above the limit costs no
 * memory.
 */
const file = (name: string, size = 3) =>
  Object.defineProperty(new File(['abc'], name), 'size', { value: size })

it('uploads what a chat accepts, and says of everything else why it does not', async () => {
  const { message, queue, settled } = compose()
  const large = file('film.zip', MAX_UPLOAD_BYTES + 1)
  queue.add(message, [file('Photo.PNG'), file('Photo.PNG'), file('prices.xls'), large])
  // The extension is checked as the files are added, the size only once the upload starts. So the
  // large file still counts as uploading here.
  expect(message.read().map(({ status }) => status)).toEqual([
    'uploading',
    'uploading',
    'failed',
    'uploading',
  ])
  expect(await settled()).toEqual([
    'ready',
    'ready',
    expect.stringMatching(/^failed: Legacy Excel files/),
    'failed: This file is 150 MiB — the limit is 150 MiB.',
  ])
  // The way to try again stands where there is a file.
  expect(message.read().map(({ file }) => file !== undefined)).toEqual([true, true, false, false])
  expect(readyAttachments(message.read()).map(({ filename }) => filename)).toEqual([
    'Photo.PNG',
    'Photo.PNG',
  ])
  // Neither of the two refused files caused a request.
  expect(deployment.traffic.to('POST', UPLOADS)).toHaveLength(2)
})

it('tries again with the same key, and takes a removed file from the deployment', async () => {
  const { message, queue, settled } = compose()
  const answer = { status: 503, body: { detail: 'The disk is full' } }
  // Answers the upload with an error instead of a cut, so the queue does not try again by itself
  // and the chip fails.
  deployment.faults.add({ method: 'POST', path: UPLOADS, answer })
  queue.add(message, [file('a.png')])
  expect(await settled()).toEqual(['failed: Server Error: The disk is full'])
  const [{ id } = { id: '' }] = message.read()
  queue.retry(message, id)
  expect(await settled()).toEqual(['ready'])
  // The attempt with the 503 is not among these keys; the one that was read carries the id of the
  // chip.
  expect(sentKeys()).toEqual([id])
  queue.remove(message, id)
  expect(message.read()).toEqual([])
  await expect.poll(() => deployment.traffic.to('DELETE', UPLOADS)).toHaveLength(1)
})

it('waits for the connection, and sends the file again with the same key', async () => {
  const clock = createTestClock()
  const { message, queue } = compose(signIn().connection, clock)
  // Two cuts use up the first attempt and the first repetition, so a later one gets through.
  deployment.faults.add({ method: 'POST', path: UPLOADS, cut: 'answer', times: 2 })
  queue.add(message, [file('a.png')])
  // Time passes only in these steps, while the requests take real time; hence the loop that
  // advances and looks again. The first step of 100 ms also passes the 32 ms before an upload
  // starts.
  await vi.waitFor(async () => {
    await clock.advance(100)
    expect(message.read()).toMatchObject([{ status: 'uploading', isAway: true }])
  })
  await vi.waitFor(async () => {
    await clock.advance(1000)
    expect(message.read()[0]?.status).toBe('ready')
  })
  expect(message.read()[0]?.isAway).toBeUndefined()
  // A set, because the deployment may have read the same key more than once.
  expect(new Set(sentKeys())).toEqual(new Set([message.read()[0]?.id]))
})

it('gives every message its own copy of a found image, and one message only one', async () => {
  const { message, queue } = compose()
  const image = { resultId: 'lamp', url: 'data:image/png,lamp' }
  // The first call notes its id before it waits for anything, so the second finds it there and
  // returns without a request.
  await Promise.all([queue.addImage(message, image), queue.addImage(message, image)])
  const [sent, ...others] = readyAttachments(message.read())
  expect(others).toEqual([])
  // Empties the message as sending would. With the chip gone, the same image may be fetched again.
  message.write([])
  await queue.addImage(message, image)
  const [again] = readyAttachments(message.read())
  expect(again).toMatchObject({ filename: sent?.filename })
  // The name is the same but the attachment is not, since each fetch has a key of its own.
  expect(again).not.toEqual(sent)
  await expect(queue.addImage(message, { resultId: 'x', url: 'data:,x' })).rejects.toThrow()
})

it('goes on with an upload when the window is back at its deployment', async () => {
  const first = signIn()
  // The queue asks for the connection through a function, so assigning here moves it to the new
  // session.
  let current = first.connection
  const message = createOwnAttachments()
  const queue = createAttachmentQueue({ connection: () => current })
  const answer = deployment.faults.hold({ method: 'POST', path: UPLOADS })
  queue.add(message, [file('a.png')])
  await expect.poll(() => deployment.traffic.to('POST', UPLOADS)).toHaveLength(1)
  first.end()
  current = signIn().connection
  // Lets the ended upload run out and give up its id. While the queue still counts it as under
  // way, `resume` would pass it over.
  await new Promise((resolve) => setTimeout(resolve))
  // The ended session reports nothing, neither a failure nor a result, and this status is what
  // `resume` looks for.
  expect(message.read()).toMatchObject([{ status: 'uploading' }])
  queue.resume(message)
  answer()
  await until(message.store, ([chip]) => chip?.status === 'ready')
  expect(new Set(sentKeys())).toEqual(new Set([message.read()[0]?.id]))
})

it('uploads nothing for a person who is not signed in', async () => {
  const { message, queue, settled } = compose(null)
  queue.add(message, [file('a.png')])
  expect(await settled()).toEqual(['failed: Log in before uploading files.'])
})

// 1000 of 3000 is 33.3 and rounds to 33, 5 of 4 would be 125 and is capped, and a total of 0 gives
// 0 instead of a division by zero.
it.each([
  [1000, 3000, 33],
  [5, 4, 100],
  [0, 0, 0],
])('%i of %i bytes are %i percent', (bytesSent, totalBytes, progressPercent) => {
  const list = [{ id: 'a', filename: 'a', status: 'uploading' }] as const
  const event = { type: 'progressed', id: 'a', bytesSent, totalBytes } as const
  const after = reduceAttachments(list, event)
  expect(after).toEqual([{ ...list[0], progressPercent }])
  // `toBe` matters: the queue writes to the store only when it gets another list, so an unchanged
  // percentage or a removed id must return the same one.
  expect(reduceAttachments(after, event)).toBe(after)
  expect(reduceAttachments(list, { ...event, id: 'removed' })).toBe(list)
})
