/*
 * Runs the changes of access against a test deployment whose requests and answers can be cut, held
 * or replaced. A typical test proposes a command, waits for its review, confirms it, and compares
 * the store with what the deployment then holds. The deployment is started once and shared, so
 * members and revisions carry over from test to test, while clock, storage, toasts and faults are
 * fresh for each. That is why revisions are compared with one read in the same test and not with
 * fixed numbers.
 */
import { beforeEach, expect, it } from 'vitest'
import { atEnd } from '@shared/testing/atEnd'
import { startDeployment } from '@shared/testing/startDeployment'
import { createTestClock, type TestClock } from '@shared/testing/testClock'
import type { AccessCommand } from '@renderer/services/loomwell/access/accessRecords'
import { memoryStorage } from '@renderer/kit/testing/memoryStorage'
import { createToastStore } from '@renderer/kit/toasts/toastStore'
import { signInTo, testConnection } from '@renderer/services/session/testing/signIn'
import { type AccessChanges, createAccessChanges } from './createAccessChanges'

const ADMINISTRATOR = 3
const CONFIRM = /\/confirm$/
/**
 * Matches the path of a single draft only: "/access/drafts/7" fits, but "/access/drafts/7/confirm"
 * does not, as the last part may hold no slash. A fault on one therefore leaves the other alone.
 */
const DRAFT = /\/access\/drafts\/[^/]+$/

let clock: TestClock
/**
 * What the storage holds. It outlives a call of open, which is how a second call can find the
 * unresolved change of the first.
 */
let kept: Map<string, string>
/**
 * Counts how often the changes asked for the access profile to be read again.
 */
let refreshes: number
let changes: AccessChanges
let toasts: ReturnType<typeof createToastStore>
/** Closes the administration that was opened last. */
let leave: () => void
const deployment = await startDeployment()
const { data, faults, settings, traffic } = deployment
beforeEach(() => {
  clock = createTestClock(Date.now())
  kept = new Map()
  toasts = createToastStore(clock)
  refreshes = 0
  faults.clear()
  traffic.clear()
  settings.accessDraftSeconds = 600
  changes = open()
})

/** As after every load of the page. */
function open(person = ADMINISTRATOR) {
  const connection = testConnection(signInTo(deployment, person).session, { clock })
  const opened = createAccessChanges(connection, { storage: () => memoryStorage(kept), toasts })
  leave = opened.attend(() => (refreshes += 1))
  return opened
}

const role = (name: string) => {
  const found = data.access.roles.find((each) => each.name === name)
  if (!found) throw new Error(`There is no Role ${name}.`)
  return found
}
const space = (code: string) => data.knowledge.spaces.find((each) => each.code === code)?.id ?? ''
const personId = (name: string) => data.personWithEmail(`${name}@northlight.example`)?.id ?? ''
/**
 * With present the person becomes a member of the Role, without it they are taken out.
 */
const membership = (name: string, person: string, present: boolean): AccessCommand => ({
  kind: 'role_membership_set',
  role_id: role(name).id,
  subject_id: personId(person),
  present,
})
const grant = (): AccessCommand => ({
  kind: 'direct_space_grant_set',
  subject_id: personId('tomas'),
  space_id: space('people'),
  level: 'reader',
})

/**
 * Proposes at the current revision and waits until the check is over. A review that is gone also
 * ends the wait, so tests look at the phase themselves. If propose rejects, so does this.
 */
async function propose(command: AccessCommand, who = changes) {
  await who.propose(command, data.access.revision())
  await expect.poll(() => who.store.getState().review?.phase).not.toBe('checking')
}
const review = () => changes.store.getState().review

it('carries a change out once it was looked at, and remembers it for the lists', async () => {
  const command = membership('Hiring', 'tomas', true)
  // Taken before the change, since the review shows the Role with the members it still has.
  const member_count = role('Hiring').members.length
  await propose(command)
  expect(review()).toMatchObject({ phase: 'ready', role: { name: 'Hiring', member_count } })
  await changes.confirm()
  expect(changes.store.getState()).toMatchObject({
    review: null,
    isUnresolved: false,
    lastChange: { command, revision: data.access.revision() },
  })
  expect(role('Hiring').members).toContain(personId('tomas'))
  expect(refreshes).toBe(1)
})

it('finds out after a reload that a change took effect whose answer got lost', async () => {
  await propose(membership('Hiring', 'maria', true))
  const revision = data.access.revision()
  // The deployment carries the change out, but its answer is lost, and so is the read of the draft
  // that could have told how it ended. Both faults are needed to leave the change unresolved.
  faults.add({ path: CONFIRM, cut: 'answer' })
  faults.add({ method: 'GET', path: DRAFT, cut: 'request' })
  await changes.confirm()
  expect(review()).toMatchObject({ error: expect.stringContaining('remains unresolved') })
  // As long as its dialog is open, nobody is asked to look after it elsewhere.
  expect(changes.store.getState().isUnresolved).toBe(false)
  // Closing the dialog cannot take back a change that was sent, so it stays unresolved instead of
  // being forgotten.
  changes.cancel()
  expect(changes.store.getState()).toMatchObject({ review: null, isUnresolved: true })

  changes = open()
  expect(changes.store.getState().isUnresolved).toBe(true)
  // As long as one change is unresolved, no other one is accepted.
  await expect(changes.propose(grant(), data.access.revision())).rejects.toThrow('unresolved')
  // The first check fails on this fault and leaves the change unresolved; the second gets through
  // and finds it committed.
  faults.add({ path: DRAFT, cut: 'request' })
  await changes.resolve('check')
  expect(changes.store.getState().checkError).toContain('Confirmation status remains unresolved.')
  await changes.resolve('check')
  expect(changes.store.getState()).toMatchObject({ outcome: 'committed', isUnresolved: false })
  changes.acknowledge()
  expect(changes.store.getState().outcome).toBeNull()
  // One step of the revision means that the change was carried out once, and by now nothing of it
  // is left in the storage.
  expect([data.access.revision(), kept.size]).toEqual([revision + 1, 0])
})

it('lets go of what was typed for a change once it is known to have taken effect', async () => {
  let isDone = false
  // Called directly, because propose above passes no options on.
  await changes.propose(grant(), data.access.revision(), { onApplied: () => (isDone = true) })
  await expect.poll(() => review()?.phase).toBe('ready')
  faults.add({ path: CONFIRM, cut: 'answer' })
  faults.add({ method: 'GET', path: DRAFT, cut: 'request' })
  await changes.confirm()
  changes.cancel()
  // Whether the change took effect is not known yet, so what was typed must still be kept.
  expect(isDone).toBe(false)
  await changes.resolve('check')
  expect([isDone, changes.store.getState().lastChange?.revision]).toEqual([
    true,
    data.access.revision(),
  ])
})

it('offers a second try for a change that never arrived', async () => {
  await propose(grant())
  // The request itself is cut, so the deployment never sees this confirmation, and the draft can
  // still be confirmed.
  faults.add({ path: CONFIRM, cut: 'request' })
  await changes.confirm()
  expect(review()).toMatchObject({ phase: 'ready', error: expect.stringContaining('a retry uses') })
  await changes.confirm()
  expect(changes.store.getState()).toMatchObject({ review: null, isUnresolved: false })
})

it('finds out by a second try that the first one took effect', async () => {
  await propose(membership('Hiring', 'maria', false))
  const revision = data.access.revision()
  faults.add({ path: CONFIRM, cut: 'answer' })
  faults.add({ method: 'GET', path: DRAFT, cut: 'request' })
  await changes.confirm()
  expect(review()).toMatchObject({ phase: 'ready', wasSent: true })
  await changes.confirm()
  expect(changes.store.getState()).toMatchObject({ review: null, isUnresolved: false })
  // Confirmed twice, carried out once: the revision rises by one and not by two.
  expect(data.access.revision()).toBe(revision + 1)
})

// The commands are functions, so the ids are looked up when the test runs.
it.each([
  ['a Space', grant, 'The access state changed.'],
  ['a Role', () => membership('Hiring', 'tomas', false), 'Access changed.'],
])('shows until somebody has read it that a colleague was first, for %s', async (...change) => {
  const [, command, error] = change
  await propose(command())
  // The revision moves on after the draft was made, so the confirmation comes too late.
  data.access.changed(data.person(personId('maria')), 'access.role_update')
  await changes.confirm()
  expect(review()).toMatchObject({
    phase: 'refused',
    error: expect.stringContaining(error),
  })
  // A refusal also has the access profile read again, since somebody else has changed access.
  expect(refreshes).toBe(1)
  changes.cancel()
  expect(changes.store.getState()).toMatchObject({ review: null, isUnresolved: false })
})

it('brings a change up to date that a colleague has overtaken, or that ran out', async () => {
  settings.accessDraftSeconds = 60
  const before = data.access.revision()
  await propose(membership('Hiring', 'maria', true))
  data.access.changed(data.person(personId('maria')), 'access.role_update')
  await changes.confirm()
  await changes.reviewAgain()
  await expect.poll(() => review()?.phase).toBe('ready')
  // One second more than the 60 that a draft lasts here.
  await clock.advance(61_000)
  await changes.reviewAgain()
  await expect.poll(() => review()?.phase).toBe('ready')
  await changes.confirm()
  // One step is the colleague's change and one is this change; the reviews made again in between
  // add none.
  expect([review(), data.access.revision()]).toEqual([null, before + 2])

  // What was chosen from a list that has changed meanwhile is looked at again where it was chosen.
  await propose({ kind: 'role_update', role_id: role('Hiring').id, capabilities: [] })
  data.access.changed(data.person(personId('maria')), 'access.role_update')
  await changes.confirm()
  // Counted before the next call, to show that reviewAgain makes no new draft for this kind of
  // change.
  const drafts = traffic.to('POST', '/v1/access/drafts').length
  await changes.reviewAgain()
  expect([review()?.phase, traffic.to('POST', '/v1/access/drafts').length]).toEqual([
    'refused',
    drafts,
  ])
})

it('tells how a change ended to people who have left, and keeps a refusal for their return', async () => {
  const messages = () => toasts.getToasts().map(({ message }) => message)
  await propose(grant())
  // Holds the confirmation back until release is called, so that somebody can leave while it is
  // under way.
  let release = faults.hold({ path: CONFIRM })
  let ended = changes.confirm()
  leave()
  // Leaving does not stop a confirmation that was sent.
  expect(review()?.phase).toBe('confirming')
  release()
  await ended
  expect(messages()).toEqual(['Your change of access has taken effect.'])

  leave = changes.attend(() => {})
  await propose(grant())
  const refusal = { status: 403, body: { error: { message: 'Ask a Super Admin' } } }
  release = faults.hold({ path: CONFIRM, answer: refusal })
  ended = changes.confirm()
  leave()
  release()
  await ended
  expect(messages()[1]).toContain('Ask a Super Admin')
  // Besides the toast the review itself stays, so whoever returns can still read the refusal.
  expect(review()?.phase).toBe('refused')
})

it('lets go of a change that a silent deployment prepares, and takes the next one', async () => {
  const release = faults.hold({ path: '/v1/access/drafts' })
  // Not awaited yet, because the request is held and would block the test.
  const first = changes.propose(grant(), data.access.revision())
  changes.cancel()
  await propose(grant())
  release()
  await first
  const discarded = () => traffic.requests.filter(({ method }) => method === 'DELETE')
  await expect.poll(discarded).toHaveLength(1)
  // The draft that is discarded belongs to the cancelled proposal, not to the one now under
  // review.
  expect(discarded()[0]?.path).not.toContain(review()?.draft.id)
})

it('can always be closed, and leaves nothing behind', async () => {
  await propose(grant())
  // Discarding the draft fails on the deployment, which must not keep the dialog open.
  faults.add({ method: 'DELETE', path: DRAFT, answer: { status: 500 } })
  changes.cancel()
  expect(changes.store.getState()).toMatchObject({ review: null, isUnresolved: false })
  await propose(grant())
  changes.cancel()
  const discarded = () => traffic.requests.filter(({ method }) => method === 'DELETE').length
  // The discard that failed counts too, as these are the requests and not their results.
  await expect.poll(discarded).toBe(2)
  expect(traffic.requests.filter(({ path }) => CONFIRM.test(path))).toEqual([])
})

it('tells of a change that took away the sight of it', async () => {
  const spaces = data.knowledge.spaces.map(({ members }) => members)
  // Registered before anything is altered, because the tests that follow use the same deployment.
  atEnd(() => {
    role('Super Admin').members = [personId('admin')]
    data.knowledge.spaces.forEach((each, index) => (each.members = spaces[index] ?? []))
  })
  for (const each of data.knowledge.spaces) each.members = []
  await propose(membership('Super Admin', 'admin', false))
  await changes.confirm()
  // The review closes as after other changes that took effect, but an outcome stays behind to be
  // read.
  expect(changes.store.getState()).toMatchObject({ review: null, outcome: 'applied-restricted' })
})

it('runs out while somebody looks at it, unless the clock here is wrong', async () => {
  settings.accessDraftSeconds = 60
  await propose(grant())
  await clock.advance(61_000)
  expect(review()?.isExpired).toBe(true)
  await changes.confirm()
  changes.cancel()

  // This clock is now 661 seconds ahead of its start, far beyond the 60 that a draft lasts, yet a
  // new draft must not count as expired.
  await clock.advance(600_000)
  await propose(grant())
  expect(review()?.isExpired).toBe(false)
  await changes.confirm()
  expect(changes.store.getState().lastChange?.revision).toBe(data.access.revision())
})

it('lets nobody confirm a Role of which they do not see all', async () => {
  // The same command first passes with the real list of Roles, so the refusal below is due to the
  // empty list.
  await propose(membership('Hiring', 'maria', false))
  changes.cancel()
  faults.add({
    path: '/v1/access/roles',
    answer: { status: 200, body: { items: [], has_more: false } },
  })
  await expect(propose(membership('Hiring', 'maria', false))).rejects.toThrow(
    'The complete Role Space bundle could not be verified.',
  )
})
