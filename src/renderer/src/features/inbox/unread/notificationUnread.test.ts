import { askForReview as writeList, type SampleDeployment } from '@loomwell/sample-deployment'
import { createTestClock, type TestClock } from '@shared/testing/testClock'
import { beforeEach, expect, it, vi } from 'vitest'
import { startDeployment } from '@shared/testing/startDeployment'
import { memoryValues } from '@renderer/features/signIn/testing/window'
import type { StoredValues } from '@renderer/kit/lib/storedValues'
import {
  signInTo,
  testConnection,
  type SignedInPerson,
} from '@renderer/services/session/testing/signIn'
import { createNotificationUnread } from './createNotificationUnread'
import type { SystemNotice } from './systemNotices'
import { workflowReviewAlertTarget } from './workflowReviewTarget'

type Notification = ReturnType<SampleDeployment['data']['inbox']['send']>

let deployment: SampleDeployment
let maria: SignedInPerson
let clock: TestClock
let values: StoredValues
let shown: SystemNotice[]
beforeEach(async () => {
  deployment = await startDeployment()
  maria = signInTo(deployment)
  clock = createTestClock(Date.now())
  values = memoryValues()
  shown = []
})

const counts = () =>
  deployment.traffic.to('GET', '/v1/notifications').filter(({ status }) => status === 200).length
const reviews = () => deployment.traffic.requests.filter(({ path }) => path.endsWith('/review'))

/** The page has loaded, and has counted what waits in the inbox. */
async function openPage() {
  const connection = testConnection(maria.session)
  const controller = createNotificationUnread({
    connection,
    clock,
    values,
    findSystemNotices: () => (notice) => shown.push(notice),
  })
  const openReview = vi.fn()
  controller.start(3, openReview)
  const { unreadCount } = controller.store.getState()
  await expect.poll(() => controller.store.getState().unreadCount).not.toBe(unreadCount)
  return {
    connection,
    openReview,
    unread: controller.store.getState,
    onInboxUnreadChange: controller.onInboxUnreadChange,
    receive: (notification: Notification) =>
      connection.events.dispatchNotificationFrame({
        type: 'notification.received',
        payload: { notification },
      }),
  }
}

type Run = ReturnType<typeof writeList>
function noticeOf(run: Run, change: Partial<Notification> = {}): Notification {
  const notice = run.waits.at(-1)?.notice
  if (!notice) throw new Error('The run does not wait.')
  return Object.assign(notice, change)
}
/** A workflow of hers waits. */
const askForReview = (change?: Partial<Notification>, title = 'Price list') =>
  noticeOf(writeList(deployment, maria.person, title), change)

it('alerts once for each time that a run waits, also when the page is loaded again', async () => {
  const page = await openPage()
  const run = writeList(deployment, maria.person, 'Price list')
  const notice = noticeOf(run)
  page.receive(notice)
  page.receive(notice)
  await expect.poll(() => shown).toHaveLength(1)
  expect(shown[0]).toMatchObject({
    title: 'Workflow: Price list',
    body: 'Your response is needed. Open Inbox to review and continue.',
  })
  expect(reviews()).toHaveLength(1)

  const reloaded = await openPage()
  reloaded.receive(notice)
  deployment.data.workflowRuns.respond(run, { choice: 'change', response_text: 'Shorter.' })
  deployment.data.workflowRuns.step(run)
  reloaded.receive(noticeOf(run))
  await expect.poll(() => shown).toHaveLength(2)

  shown[1]?.onClick()
  const [target] = reloaded.openReview.mock.lastCall ?? []
  const noticeGeneration = run.state_generation
  expect(target).toMatchObject({ runId: run.id, nodeId: 'review', noticeGeneration })
  const { origin } = deployment
  expect(workflowReviewAlertTarget(target, maria.person.id, origin)).toEqual(target)
  expect(workflowReviewAlertTarget(target, 'somebody else', origin)).toBeNull()
  expect(workflowReviewAlertTarget({ ...target, waitSeq: 0 }, maria.person.id, origin)).toBeNull()
})

it('leaves people alone about what is old, read, answered or not theirs to answer', async () => {
  const page = await openPage()
  const sentAt = (secondsAgo: number) => ({
    created_at: new Date(clock.now() - secondsAgo * 1000).toISOString(),
  })
  page.receive(askForReview(sentAt(180)))
  page.receive(askForReview({ read_at: sentAt(0).created_at }))
  page.receive(askForReview({ origin: 'schedule' }))
  expect(reviews()).toEqual([])

  const answered = askForReview()
  const before = { ...answered, origin_ref: { ...answered.origin_ref, state_generation: 70 } }
  page.receive(before)
  page.receive(askForReview(sentAt(-20), 'Sent by a clock that is ahead'))
  await expect.poll(() => shown).toHaveLength(1)
  expect(shown[0]?.title).toBe('Workflow: Sent by a clock that is ahead')
  expect(reviews()).toHaveLength(2)
})

it('counts a burst of notifications once, and believes the inbox over an older count', async () => {
  const page = await openPage()
  const { unreadCount, hasPriorityUnread } = page.unread()
  const unread = deployment.data.inbox.of(maria.person).filter(({ read_at }) => !read_at)
  expect([unreadCount, hasPriorityUnread]).toEqual([unread.length, true])

  const [first, second, third] = [askForReview(), askForReview(), askForReview()]
  page.receive(first)
  await clock.advance(200)
  page.receive(second)
  await clock.advance(200)
  page.receive(third)
  await clock.advance(249)
  expect(counts()).toBe(1)
  await clock.advance(1)
  await expect.poll(() => page.unread().unreadCount).toBe(unreadCount + 3)
  expect(counts()).toBe(2)

  page.receive(first)
  await clock.advance(250)
  page.onInboxUnreadChange(false)
  await expect.poll(counts).toBe(3)
  expect(page.unread()).toEqual({ unreadCount: 0, hasPriorityUnread: false })
})

it.each([
  { type: 'notification.read', payload: {} },
  { type: 'sync_required', channel: 'notifications' },
])('counts again when something was read elsewhere: $type', async (frame) => {
  const { unread, connection } = await openPage()
  const { unreadCount } = unread()
  const note = deployment.data.inbox.of(maria.person).find(({ read_at }) => !read_at)
  Object.assign(note ?? {}, { read_at: new Date().toISOString() })
  connection.events.dispatchNotificationFrame(frame)
  await clock.advance(250)
  await expect.poll(() => unread().unreadCount).toBe(unreadCount - 1)
})

it('counts as soon as the deployment is back, however long it was away', async () => {
  deployment.faults.add({ path: '/v1/notifications', answer: { status: 503 }, times: 3 })
  const controller = createNotificationUnread({
    connection: testConnection(maria.session, { clock }),
    clock,
    values,
    findSystemNotices: () => null,
  })
  controller.start(3, vi.fn())
  await vi.waitFor(async () => {
    await clock.advance(5000)
    expect(controller.store.getState().unreadCount).toBeGreaterThan(0)
  })
})
