/*
 * Runs the inviting store against a test deployment whose requests can be held, changed or cut
 * off. Each test opens a connection, types addresses, invites, and compares what the deployment
 * has stored with what is left in the text. Drafts outlive a connection within a test, so opening
 * again shows what a returning administrator finds. Time moves on a test clock.
 */
import { beforeEach, expect, it } from 'vitest'
import { recordOf } from '@shared/json/records'
import { startDeployment } from '@shared/testing/startDeployment'
import { createTestClock, type TestClock } from '@shared/testing/testClock'
import { createSaving, type SaveOutcome } from '@renderer/kit/lib/createSaving'
import { createToastStore } from '@renderer/kit/toasts/toastStore'
import { createPageDraftKeeper } from '@renderer/services/drafts/draftKeeper'
import { signInTo, testConnection } from '@renderer/services/session/testing/signIn'
import { createInviting } from './createInviting'
import { readInviteDelivery } from './inviteDelivery'

const ADMINISTRATOR = 3
const INVITES = '/v1/admin/invites'
/**
 * The manner most tests start from: codes without e-mail, at a deployment that takes keys. Tests
 * spread it to change one of the two.
 */
const CODES = { sendsEmail: false, takesKeys: true }

/**
 * One deployment serves all tests of the file, so its faults, traffic and invitations have to be
 * reset before each of them.
 */
const deployment = await startDeployment()
const { data, faults, traffic } = deployment

let clock: TestClock
let drafts: ReturnType<typeof createPageDraftKeeper>
let outcomes: (SaveOutcome | null)[]
// The clock and the drafts are new for each test but shared by every open() within it. That is how
// a second open() finds the text and keys that the first one kept.
beforeEach(() => {
  clock = createTestClock()
  drafts = createPageDraftKeeper()
  outcomes = []
  faults.clear()
  traffic.clear()
  data.invites.length = 0
})

/** As after every switch to the deployment. */
async function open() {
  // Signs in anew on each call, so a test can end one session and go on with another.
  const person = signInTo(deployment, ADMINISTRATOR)
  const connection = testConnection(person.session, { clock, drafts })
  const inviting = createInviting(connection, createSaving(clock, createToastStore(clock)))
  inviting.attend((outcome) => outcomes.push(outcome))
  const text = () => inviting.store.getState().text
  // The text is undefined until the kept draft was read. Without waiting, a test could compare it
  // too early.
  await expect.poll(text).toBeDefined()
  return { ...person, inviting, text }
}
const sent = () => traffic.to('POST', INVITES)
const invited = () => data.invites.map(({ invited_email }) => invited_email)

// Ann is invited and leaves the text at once, so three addresses are kept when the session ends
// during Ben's request.
it('stops with the session, and asks for the others when the administrator is back', async () => {
  const { inviting, end } = await open()
  inviting.type('ann@a.example, ben@a.example cleo@a.example;dora@a.example')
  // The first one passes.
  faults.add({ method: 'POST', path: INVITES })
  const release = faults.hold({ method: 'POST', path: INVITES })
  const isDone = inviting.invite(CODES)
  await expect.poll(() => sent().length).toBe(2)
  // Ending the session makes inviteAll throw at its abort check instead of noting a refusal, so
  // Cleo and Dora are never asked for. The outcome told is null, not a message.
  end()
  expect(await isDone).toBe(false)
  expect(outcomes).toEqual([null])
  const back = await open()
  expect(back.text()).toBe('ben@a.example, cleo@a.example, dora@a.example')
  // Coming back only restores the text; nothing is sent until somebody invites again.
  expect(sent()).toHaveLength(2)
  // The second one was on its way.
  release()
  await expect.poll(invited).toEqual(['ann@a.example', 'ben@a.example'])
})

// Ann's invitation is created but its answer is lost, so her address stays with its key while
// Ben's leaves the text. The second attempt repeats her key, and the deployment ends up with one
// invitation for her.
it('invites nobody twice after a lost answer, also when the program was closed meanwhile', async () => {
  const before = await open()
  before.inviting.type('Ann@a.example, ann@a.example, ben@a.example')
  faults.add({ method: 'POST', path: INVITES, cut: 'answer' })
  expect(await before.inviting.invite(CODES)).toBe(false)
  expect(before.text()).toBe('ann@a.example')
  const { inviting, text } = await open()
  // Ann's unsettled intent was without e-mail. She is asked for again that way despite sendsEmail
  // being true, because her key belongs to that request.
  inviting.type(`${text()}, cleo@a.example`)
  // Meanwhile somebody has switched the e-mails on.
  expect(await inviting.invite({ ...CODES, sendsEmail: true })).toBe(true)
  expect(text()).toBe('')
  expect(invited()).toEqual(['ann@a.example', 'ben@a.example', 'cleo@a.example'])
})

// With keys, a listed invitation that is no longer pending settles the old key, so a new one is
// used. Without keys, only a pending invitation counts as the earlier attempt, so the revoked one
// is passed over.
it.each([true, false])(
  'invites somebody anew whose invitation was revoked after its answer was lost, with keys: %s',
  async (takesKeys) => {
    const { inviting } = await open()
    inviting.type('ann@a.example')
    faults.add({ method: 'POST', path: INVITES, cut: 'answer' })
    await inviting.invite({ ...CODES, takesKeys })
    inviting.type('')
    for (const invite of data.invites) invite.status = 'revoked'
    inviting.type('ann@a.example')
    expect(await inviting.invite({ ...CODES, takesKeys })).toBe(true)
    expect(data.invites.map(({ status }) => status)).toEqual(['revoked', 'pending'])
  },
)

// The list read before the first attempt was empty. The second attempt finds a pending invitation
// for Ann that was not in it, and takes that instead of sending another request.
it('looks for the invitation where an older deployment takes no keys', async () => {
  const { inviting } = await open()
  inviting.type('ann@a.example')
  faults.add({ method: 'POST', path: INVITES, cut: 'answer' })
  await inviting.invite({ ...CODES, takesKeys: false })
  expect(await inviting.invite({ ...CODES, takesKeys: false })).toBe(true)
  expect(invited()).toEqual(['ann@a.example'])
  // One entry means one POST in both attempts together, and undefined means that it carried no
  // key.
  expect(sent().map(({ headers }) => headers['idempotency-key'])).toEqual([undefined])
})

// Keys are taken only where the setup has an "enabled" field. Statuses 404 and 405 both count as
// e-mail not being offered, which is an answer here and not a failure.
it.each([
  ['newer', {}, true],
  ['older', { change: (setup: unknown) => ({ ...recordOf(setup), enabled: undefined }) }, false],
  ['without e-mail', { answer: { status: 404 } }, false],
  ['without e-mail', { answer: { status: 405 } }, false],
])('knows whether a deployment takes keys: one that is %s', async (_, fault, takesKeys) => {
  faults.add({ path: '/v1/admin/email-setup', ...fault })
  const { transport } = testConnection(signInTo(deployment, ADMINISTRATOR).session)
  expect(await readInviteDelivery(transport)).toMatchObject({ takesKeys })
})

// A refusal does not stop the loop: Cleo comes after Maria and is still invited. The message names
// the address even though only one was refused, because others were invited in the same go.
it('keeps who was refused, and says why', async () => {
  const { inviting, text } = await open()
  inviting.type('ann@a.example maria@northlight.example cleo@a.example')
  await inviting.invite(CODES)
  expect(text()).toBe('maria@northlight.example')
  expect(outcomes.at(-1)?.message).toMatch(/^Could not invite maria@northlight.example \(.+\)\.$/)
  expect(inviting.store.getState().invited.map(({ invited_email }) => invited_email)).toEqual([
    'cleo@a.example',
    'ann@a.example',
  ])
})

// Once Ann's request is overdue the loop breaks, so Ben's is never sent and both stay in the text.
// Her held request still takes effect on release, which is why an overdue answer counts as unknown
// and not as refused.
it('lets a silent deployment keep nobody waiting for more than one answer', async () => {
  const { inviting, text } = await open()
  inviting.type('ann@a.example ben@a.example')
  const release = faults.hold({ method: 'POST', path: INVITES })
  const isDone = inviting.invite(CODES)
  await expect.poll(() => sent().length).toBe(1)
  await clock.advance(30_000)
  expect(await isDone).toBe(false)
  expect([text(), sent().length]).toEqual(['ann@a.example ben@a.example', 1])
  release()
  await expect.poll(invited).toEqual(['ann@a.example'])
})
