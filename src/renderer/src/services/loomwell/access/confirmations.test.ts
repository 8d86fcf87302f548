/*
 * Puts confirmations of access changes through lost requests, lost answers and refusals, and
 * checks that a change takes effect at most once and that its request key is kept exactly as long
 * as the outcome is open. Faults are laid on the deployment's paths first, then a confirmation
 * runs, and the result is compared with the deployment's own revision and with `kept`. Calling
 * `open()` again stands for a reload: nothing carries over but the storage. One deployment serves
 * all tests and its revision keeps rising, so tests compare it with a value read beforehand.
 */
import { beforeEach, expect, it } from 'vitest'
import { isRecord } from '@shared/json/records'
import { startDeployment } from '@shared/testing/startDeployment'
import { createTestClock, type TestClock } from '@shared/testing/testClock'
import { memoryStorage } from '@renderer/kit/testing/memoryStorage'
import { signInTo, testConnection } from '../../session/testing/signIn'
import { createAccessApi } from './accessApi'
import { createAccessConfirmations } from './confirmations'

const ADMINISTRATOR = 3
const CONFIRM = /\/confirm$/
const DRAFT = /\/access\/drafts\/[^/]+$/

const deployment = await startDeployment()
const { session } = signInTo(deployment, ADMINISTRATOR)
const api = createAccessApi(testConnection(session).transport)

/** What the window keeps over a reload. */
let kept: Map<string, string>
let clock: TestClock
beforeEach(() => {
  kept = new Map()
  clock = createTestClock()
  deployment.traffic.clear()
  deployment.faults.clear()
})

/** As after every load of the page. */
const open = (user = signInTo(deployment, ADMINISTRATOR).session) =>
  createAccessConfirmations(testConnection(user, { clock }), () => memoryStorage(kept))

async function prepare(present = true) {
  const [role] = (await api.listRoles({ q: 'hiring' })).items
  const [person] = (await api.listPeople({ q: 'tomas' })).items
  if (!role || !person) throw new Error('The sample has neither.')
  // The draft is based on the revision of this moment. Two drafts prepared in a row share it, so
  // that confirming one of them makes the other outdated.
  const { revision } = await api.getProfile()
  const change = { role_id: role.id, subject_id: person.id, present }
  return api.prepareDraft(revision, { kind: 'role_membership_set', ...change })
}

const confirmations = () => deployment.traffic.requests.filter(({ path }) => CONFIRM.test(path))
const lastKeySent = () =>
  confirmations()
    .map(({ body }) => isRecord(body) && body.idempotency_key)
    .at(-1)
/**
 * Only the entry with the request key has 'confirm' in its name; its companion is named 'pending'
 * and holds the draft's id, version and base revision.
 */
const keyKept = () => [...kept].find(([name]) => name.includes('confirm'))?.[1]
const revision = () => deployment.data.access.revision()

it('confirms a change and keeps nothing of it', async () => {
  const before = revision()
  const draft = await prepare()
  const outcome = await open().confirm(draft)
  expect(outcome).toMatchObject({
    kind: 'committed',
    receipt: { draft_id: draft.id, committed_revision: before + 1 },
  })
  expect(kept.size).toBe(0)
  // The status is checked before a key is retained, so this refusal leaves nothing behind.
  await expect(open().confirm({ ...draft, status: 'committed' })).rejects.toThrow(
    'This proposal is no longer ready for confirmation.',
  )
})

it('learns after a reload that a change whose answer got lost has taken effect, once', async () => {
  const before = revision()
  const draft = await prepare()
  // The confirmation arrives and only its answer is lost. Cutting the profile as well stops the
  // search for the outcome at its first step, so the change stays unresolved although it was
  // carried out.
  deployment.faults.add({ path: CONFIRM, cut: 'answer' })
  deployment.faults.add({ path: '/v1/access/profile', cut: 'request' })
  await expect(open().confirm(draft)).rejects.toThrow(
    'The previous confirmation remains unresolved. Its request key is retained. Check status again when access is available.',
  )
  const scope = `${encodeURIComponent(session.userId)}:${encodeURIComponent(deployment.origin)}:`
  // User and deployment come first in the name, which keeps the entries of different people in one
  // storage apart.
  const entry = `${scope}${draft.id}:1`
  expect(kept.get(`loomwell.access.pending.v1:${entry}`)).toBe(
    JSON.stringify({ id: draft.id, version: 1, base_revision: before }),
  )
  expect(kept.get(`loomwell.access.confirm.v1:${entry}`)).toBe(lastKeySent())

  const reloaded = open()
  const [pending] = reloaded.pending()
  if (!pending) throw new Error('Nothing was kept.')
  // Nobody else on this deployment is kept from working.
  expect(open(signInTo(deployment, 0).session).pending()).toEqual([])
  // The draft now reads as committed, and its receipt proves it. The revision below has risen by
  // one, not two.
  expect(await reloaded.check(pending)).toMatchObject({ kind: 'committed' })
  expect(reloaded.pending()).toEqual([])
  expect(kept.size).toBe(0)
  expect(revision()).toBe(before + 1)
})

it('tries again with the same key, and prepares nothing else meanwhile', async () => {
  const draft = await prepare()
  const other = await prepare(false)
  // The deployment never sees this request. The draft is still prepared on an unchanged revision,
  // which is what makes a retry possible.
  deployment.faults.add({ path: CONFIRM, cut: 'request' })
  await expect(open().confirm(draft)).rejects.toMatchObject({
    message:
      'The confirmation outcome could not be verified. Check status and review again; a retry uses the same request key.',
    canRetry: true,
  })
  expect(() => open().assertNonePending()).toThrow(
    'A previous confirmation is unresolved. Check its status before preparing another change.',
  )
  // This draft has no key of its own, and a new one is given out only while nothing is pending.
  await expect(open().confirm(other)).rejects.toThrow('cannot safely retain')
  const key = keyKept()
  expect(await open().confirm(draft)).toMatchObject({ kind: 'committed' })
  expect(lastKeySent()).toBe(key)
  expect(kept.size).toBe(0)
})

it('says that a change was refused, and keeps no key for it', async () => {
  const draft = await prepare()
  // Raises the revision above the one that the first draft is based on.
  await open().confirm(await prepare(false))
  await expect(open().confirm(draft)).rejects.toThrow(
    'The access state changed. Reopen the proposal after reviewing the current access state.',
  )
  const forbidden = await prepare()
  // A refusal of the very first attempt is certain, as no earlier request can still be on its way.
  // The key is released and the deployment's own words are shown.
  deployment.faults.add({
    path: CONFIRM,
    answer: { status: 403, body: { error: { message: 'Ask a Super Admin' } } },
  })
  await expect(open().confirm(forbidden)).rejects.toThrow('Ask a Super Admin')
  expect(kept.size).toBe(0)
})

it('waits for a silent server no longer than half a minute', async () => {
  const draft = await prepare()
  const release = deployment.faults.hold({ path: CONFIRM })
  const outcome = expect(open().confirm(draft)).rejects.toThrow('remains unresolved')
  // The clock may move only once the request is on its way; otherwise the limit could strike
  // before anything was sent.
  await expect.poll(confirmations).toHaveLength(1)
  await clock.advance(30_000)
  await outcome
  expect(open().pending()).toHaveLength(1)
  release()
})

/** A confirmation that never reached the deployment. */
async function lose() {
  const draft = await prepare()
  deployment.faults.add({ path: CONFIRM, cut: 'request' })
  await open()
    .confirm(draft)
    .catch(() => undefined)
  const [pending] = open().pending()
  if (!pending) throw new Error('Nothing was kept.')
  return pending
}

it('finds out what became of a change that never arrived', async () => {
  const pending = await lose()
  expect(await open().check(pending)).toMatchObject({ kind: 'prepared', draft: { id: pending.id } })
  // Without an answer to the deletion the change could still be carried out, so the entry has to
  // survive until a second discard succeeds.
  deployment.faults.add({ method: 'DELETE', path: DRAFT, cut: 'request' })
  await expect(open().discard(pending)).rejects.toThrow('Discard could not be verified.')
  expect(open().pending()).toEqual([pending])
  expect(await open().discard(pending)).toEqual({ kind: 'not-committed' })
  expect(kept.size).toBe(0)
})

it.each([
  ['not-committed', 'nothing else has changed', () => Promise.resolve()],
  ['superseded', 'somebody has changed access since', async () => changeElsewhere()],
])('is %s when the deployment has forgotten the draft and %s', async (kind, _, change) => {
  const pending = await lose()
  await change()
  // With the draft gone, the revision decides. If it still equals the base, nothing was committed.
  // If it has moved, the same key is sent once more, and a refusal means superseded.
  deployment.faults.add({ path: DRAFT, answer: { status: 404 } })
  expect(await open().check(pending)).toEqual({ kind })
  expect(kept.size).toBe(0)
})

function changeElsewhere() {
  const [maria] = deployment.data.people
  if (maria) deployment.data.access.changed(maria, 'access.role_update')
}

/** Nothing, then a request, an answer, its meaning, a refusal, and what it was about. */
const LOSSES = [
  null,
  { cut: 'request' },
  { cut: 'answer' },
  { answer: { status: 200, body: {} } },
  { answer: { status: 409 } },
  { answer: { status: 404 } },
] as const
/**
 * Six losses of the receipt times six of the draft make 36 pairs, run for each of the six fates of
 * the confirmation: 216 runs.
 */
const laterLosses = LOSSES.flatMap((receipt) => LOSSES.map((draft) => [receipt, draft]))

it.each(LOSSES)(
  'never says the wrong thing, whatever gets lost on the way after %o',
  async (confirm) => {
    for (const [receipt, read] of laterLosses) {
      const draft = await prepare()
      const before = revision()
      if (confirm) deployment.faults.add({ ...confirm, path: CONFIRM })
      if (receipt) deployment.faults.add({ ...receipt, path: /\/receipts\// })
      // Limited to GET, so that discarding the draft, which uses the same path, still gets
      // through.
      if (read) deployment.faults.add({ ...read, method: 'GET', path: DRAFT })
      const told = await open()
        .confirm(draft)
        .catch((failure: Error) => failure.message)
      // From here on the deployment answers properly, so that the discard below can settle
      // whatever is still open.
      deployment.faults.clear()
      const [pending] = open().pending()
      // What was told counts only if nothing is left pending; otherwise the discard has the last
      // word. A message, being a string, counts as not done.
      const outcome = pending ? await open().discard(pending) : told
      const isDone = typeof outcome === 'object' && outcome.kind !== 'not-committed'
      // The outcome is compared with itself merely to show up in the report when the second value
      // differs.
      expect([outcome, isDone]).toEqual([outcome, revision() > before])
      expect([revision() - before, kept.size]).toEqual([isDone ? 1 : 0, 0])
    }
  },
)

// The two end at different points. The overtaken change is recognised by its revision before
// anything is sent again; the one that ran out still looks prepared, and fails only after the
// second attempt.
it.each([
  ['ran out', () => void (deployment.settings.accessDraftSeconds = -1), () => {}, 'did not commit'],
  ['was overtaken', () => {}, () => changeElsewhere(), 'The access state changed.'],
])('ends a change that got lost and %s, with the next try', async (_, before, after, message) => {
  before()
  const draft = await prepare()
  // The deployment outlives this test, and clearing the faults does not touch its settings.
  deployment.settings.accessDraftSeconds = 600
  deployment.faults.add({ path: CONFIRM, cut: 'request' })
  await expect(open().confirm(draft)).rejects.toMatchObject({ canRetry: true })
  after()
  await expect(open().confirm(draft)).rejects.toMatchObject({
    message: expect.stringContaining(message),
    canRetry: false,
  })
  expect(kept.size).toBe(0)
})

it('has applied a change whose receipt it may not read', async () => {
  const draft = await prepare()
  // Twice, because the receipt is read once after the confirmation and again while the outcome is
  // looked for. That second 403, on a draft known to be committed, is taken as applied.
  deployment.faults.add({ path: /\/receipts\//, answer: { status: 403 }, times: 2 })
  expect(await open().confirm(draft)).toEqual({ kind: 'applied-restricted' })
  expect(kept.size).toBe(0)
})

// One unreadable entry makes the whole list fail instead of being skipped, since skipping it would
// allow another change while this one is open. The third case is well formed, but its id does not
// fit the name it is stored under.
it.each([
  ['has no key', (id: string) => kept.delete(id.replace('pending', 'confirm'))],
  ['is about no version', (id: string) => kept.set(id, '{"id":"a","version":0,"base_revision":1}')],
  [
    'belongs to another draft',
    (id: string) => kept.set(id, '{"id":"b","version":1,"base_revision":1}'),
  ],
  ['is no record', (id: string) => kept.set(id, 'null')],
])('takes an entry for unresolved that %s', async (_, spoil) => {
  await lose()
  spoil([...kept.keys()].find((key) => key.includes('pending')) ?? '')
  expect(() => open().pending()).toThrow(
    'Confirmation status is unresolved. This session cannot safely read its retained request keys.',
  )
})
