/*
 * Runs the e-mail composer, and the set of composers kept per conversation, against a sample
 * deployment and a clock that the tests move by hand. A draft is staged straight into the
 * deployment's data, a composer is signed in to it, and the test acts through the composer.
 * Results are then read from three places: the staged draft object itself, the traffic the
 * deployment recorded, and the composer's store. The deployment and the conversation id are shared
 * variables set before each test, and the helpers read them when called, so a draft belongs to the
 * conversation that is current when it is staged.
 */
import type { SampleDeployment } from '@loomwell/sample-deployment'
import { startDeployment } from '@shared/testing/startDeployment'
import { createTestClock } from '@shared/testing/testClock'
import { beforeEach, expect, it } from 'vitest'
import { createPageDraftKeeper } from '@renderer/services/drafts/draftKeeper'
import { signInTo, testConnection } from '@renderer/services/session/testing/signIn'
import { nextOpening } from '@renderer/services/workspace/openingOrder'
import { createEmailComposer } from './createEmailComposer'
import { createEmailComposers } from './createEmailComposers'
import type { EmailText } from './draftText'

/**
 * The deployment counts revisions as numbers, while the composer's side holds them as text, hence
 * '3' in one expectation and 2 in another.
 */
type StagedDraft = SampleDeployment['data']['emailDrafts'][number]

let deployment: SampleDeployment
let conversationId: string
beforeEach(async () => {
  deployment = await startDeployment()
  conversationId = deployment.data.chats.start({ title: 'Samples' }, maria()).id
})

/**
 * A function, because the deployment does not exist until the setup before each test has run.
 */
const maria = () => deployment.data.people[0] ?? expect.unreachable('Nobody works here.')

/**
 * Returns the very object it puts into the deployment's data, so a test can later read status,
 * text and revision from it. The changes are spread last and win over the defaults.
 */
function stage(id: string, change: Partial<StagedDraft> = {}): StagedDraft {
  const draft: StagedDraft = {
    id,
    user_id: deployment.data.people[0]?.id ?? '',
    conversation_id: conversationId,
    provider: 'gmail',
    status: 'staged',
    revision: 1,
    to: ['clara@lumen.example'],
    cc: [],
    bcc: [],
    subject: 'Your sample',
    bodyMarkdown: 'It leaves on Monday.',
    signatureState: 'ready',
    attachments: [],
    ...change,
  }
  deployment.data.emailDrafts.push(draft)
  return draft
}

/** Another client or an agent writes the e-mail anew. */
const revise = (draft: StagedDraft, change: Partial<StagedDraft>) =>
  Object.assign(draft, change, { revision: draft.revision + 1 })

/**
 * Pass the keeper of an earlier call to act as the same person coming back: text that the first
 * session could not store is then found by the second.
 */
function setUp(drafts = createPageDraftKeeper()) {
  const clock = createTestClock()
  const { session, end } = signInTo(deployment)
  const connection = testConnection(session, { clock, drafts })
  const heard: string[] = []
  // Does nothing until the composer replaces somebody's text and hands over a way to bring it
  // back.
  let restore = () => {}
  const composer = createEmailComposer({
    connection,
    conversationId,
    isShown: () => true,
    onSent: (recipients) => heard.push(`sent to ${recipients.join()}`),
    onReplaced(bringBack) {
      restore = bringBack
      return () => heard.push('no news of it')
    },
    // The returned function withdraws the message. Recording both in one list lets a test check
    // their order as well.
    onUnsent(message) {
      heard.push(message)
      return () => heard.push('no news of it')
    },
  })
  const state = composer.store.getState
  const shown = () => {
    const { drafts: all, activeIndex } = state()
    return all[activeIndex] ?? expect.unreachable(`The composer is ${state().status}.`)
  }
  // Destructure before or after opening as you like: everything here looks up the current state
  // when called.
  return {
    composer,
    clock,
    end,
    drafts,
    heard,
    state,
    shown,
    // Wrapped so that the variable is read at the call; handing out the variable itself would fix
    // the empty function it starts with.
    restore: () => restore(),
    text: () => shown().store.getState().edits.body,
    async open() {
      composer.open()
      await expect.poll(() => state().status).toBe('open')
    },
    /** Types, and stops for as long as it takes to have it stored. */
    async write(change: Partial<EmailText>) {
      shown().edit(change)
      await clock.advance(600)
    },
    // Reports the revision the draft has at this moment, so a draft has to be revised before it is
    // told of. Calls without a turn id count as one and the same turn.
    tell: (tool: string, { id, revision }: StagedDraft, turnId = 'turn') =>
      composer.followActivity({
        turnId,
        activity: { message: '', tool, draft_id: id, draft_revision: String(revision) },
      }),
  }
}

const pathOf = ({ id }: StagedDraft, rest = '') =>
  `/v1/chat-conversations/${conversationId}/email-drafts/${id}${rest}`
const saves = (draft: StagedDraft) => deployment.traffic.to('PATCH', pathOf(draft))
const sendings = (draft: StagedDraft) => deployment.traffic.to('POST', pathOf(draft, '/send'))

it('stores what is typed once people pause, and sends what they see, once', async () => {
  const draft = stage('a')
  const { open, write, shown, composer, clock, heard, state } = setUp()
  await open()
  // Splitting at runs of commas and semicolons gives the first address, a blank and the second
  // address; trimming and dropping blanks leaves two.
  await write({ to: ' ana@luz.example;; ,clara@lumen.example ' })
  await expect.poll(() => draft.to).toEqual(['ana@luz.example', 'clara@lumen.example'])
  // The next edits have to start from the stored text and revision 2, so the running save must be
  // over first.
  await expect.poll(() => shown().store.getState().isSaving).toBe(false)
  // Changed and changed back before the pause ends, the fields equal what is stored, so this must
  // not cause a request.
  shown().edit({ subject: 'Another' })
  await write({ subject: 'Your sample' })
  // Sent without a pause, so sending has to store this text first.
  shown().edit({ body: 'It leaves on Tuesday.' })
  // Taken now, because the composer is closed after sending and looking up the shown draft would
  // then throw.
  const { id } = shown()
  const both = [composer.send(shown()), composer.send(shown())]
  await Promise.all(both)
  // Gives a leftover timer the chance to send something more before the requests are counted.
  await clock.advance(5000)
  // Each request names the revision the one before it led to: 1 for the addresses, 2 for the body,
  // 3 for the sending. The lists must also match in length, so a third save would fail here.
  expect(saves(draft).map(({ body }) => body)).toMatchObject([
    { expectedRevision: '1' },
    { expectedRevision: '2', body: 'It leaves on Tuesday.' },
  ])
  expect(sendings(draft).map(({ body }) => body)).toEqual([
    { expectedRevision: '3', attachmentIds: [] },
  ])
  expect([id, draft.status, state().status, heard]).toEqual([
    'a',
    'sent',
    'closed',
    ['sent to ana@luz.example,clara@lumen.example'],
  ])
})

// In the second case the request arrives and its answer does not, so the e-mail is sent although
// the composer sees a failure. Simply sending again would deliver it twice.
it.each([
  ['comes late', {}],
  ['is lost', { cut: 'answer' }],
] as const)(
  'sends an e-mail once when the answer %s and an agent goes on writing',
  async (_case, fault) => {
    const [first] = [stage('a'), stage('b')]
    const { open, composer, shown, tell, state, heard, clock } = setUp()
    await open()
    const answer = deployment.faults.hold({ method: 'POST', path: /\/send$/, ...fault })
    // Held on to, since another draft may be the shown one after the agent's news.
    const letter = shown()
    const sending = composer.send(letter)
    tell('composeGmail', stage('c'))
    await expect.poll(() => state().drafts.length).toBeGreaterThan(1)
    const again = composer.send(letter)
    answer()
    await Promise.all([sending, again])
    await clock.advance(1000)
    await expect.poll(() => state().drafts.map(({ id }) => id)).toEqual(['b', 'c'])
    expect([sendings(first).length, heard]).toEqual([1, ['sent to clara@lumen.example']])
  },
)

it('shows what an agent wrote anew, and never sends the old text over it', async () => {
  const draft = stage('a')
  const { open, tell, text, composer, shown, state } = setUp()
  await open()
  // Openings are numbered from one shared sequence, and the higher number is in front. Taking a
  // number here stands for a document opened after the composer.
  const documentOpenedAs = nextOpening()
  tell('composeGmail', revise(draft, { bodyMarkdown: 'It leaves on Friday.' }))
  await expect.poll(text).toBe('It leaves on Friday.')
  expect(state().openedAs).toBeGreaterThan(documentOpenedAs)
  // The composer is not told of this change, so it has to find out while sending.
  revise(draft, { bodyMarkdown: 'It does not leave.' })
  await composer.send(shown())
  expect(draft.status).toBe('staged')
  expect(shown().store.getState().hasConflict).toBe(true)
  composer.reload()
  await expect.poll(text).toBe('It does not leave.')
  await composer.send(shown())
  expect([draft.status, state().status]).toEqual(['sent', 'closed'])
})

it('leaves the document in front that somebody opens while an agent writes several e-mails', async () => {
  const { tell, state } = setUp()
  tell('composeGmail', stage('a'), 'first turn')
  await expect.poll(() => state().drafts.length).toBe(1)
  const documentOpenedAs = nextOpening()
  tell('composeGmail', stage('b'), 'first turn')
  await expect.poll(() => state().drafts.length).toBe(2)
  expect(state().openedAs).toBeLessThan(documentOpenedAs)
  // A new turn brings the composer to the front again, and at once: the number is checked without
  // waiting for the draft to be read.
  tell('composeGmail', stage('c'), 'second turn')
  expect(state().openedAs).toBeGreaterThan(documentOpenedAs)
})

it('stores and sends nothing while two people have written different things', async () => {
  const draft = stage('a')
  const { open, write, shown, text, composer, restore, heard } = setUp()
  await open()
  // Raises the revision to 2 while the composer still knows 1. The text found there matches
  // neither the edits nor anything known before, which makes it a conflict.
  revise(draft, { bodyMarkdown: 'Theirs' })
  await write({ body: 'Mine' })
  await expect.poll(() => shown().store.getState().hasConflict).toBe(true)
  await composer.send(shown())
  await write({ body: 'Mine, too' })
  expect([draft.bodyMarkdown, draft.status, text()]).toEqual(['Theirs', 'staged', 'Mine, too'])
  // Shows the other text and hands over the way back, which the restore below uses to return to
  // 'Mine, too'.
  composer.reload()
  await expect.poll(text).toBe('Theirs')
  restore()
  await shown().save()
  expect(draft.bodyMarkdown).toBe('Mine, too')
  await composer.send(shown())
  // The offer to bring the text back is withdrawn after the sending; restoring it added no entry.
  expect(heard).toEqual(['sent to clara@lumen.example', 'no news of it'])
})

function composersOf(onUnsent: (message: string) => () => void = () => () => {}) {
  const { session } = signInTo(deployment)
  return createEmailComposers({
    connection: testConnection(session, { clock: createTestClock() }),
    onSent() {},
    onReplaced: () => () => {},
    onUnsent,
    openConversation() {},
  })
}

it('forgets the chats that had no e-mail once they are left', async () => {
  stage('a')
  const composers = composersOf()
  const visit = (id: string) => {
    composers.enter(id)
    return composers.of(id)
  }
  // The order matters: entering the second conversation leaves the first, which had no e-mail and
  // is forgotten.
  const [empty, composer] = [visit('empty'), visit(conversationId)]
  composer.open()
  await expect.poll(() => composer.store.getState().status).toBe('open')
  composer.close()
  expect([visit('empty') === empty, visit(conversationId) === composer]).toEqual([false, true])
})

it('never takes the e-mail of one conversation for that of another', async () => {
  const first = conversationId
  const mine = stage('a')
  conversationId = deployment.data.chats.start({ title: 'Prices' }, maria()).id
  // Has the same id as the draft of the other conversation, so the id alone cannot tell them
  // apart.
  const theirs = stage('a', { bodyMarkdown: 'The prices stay.' })
  const unsent: string[] = []
  const composers = composersOf((message) => {
    unsent.push(message)
    return () => unsent.pop()
  })
  const shown = async (id: string) => {
    composers.open(id)
    const { store } = composers.of(id)
    await expect.poll(() => store.getState().status).toBe('open')
    return store.getState().drafts[0] ?? expect.unreachable('There is no draft.')
  }
  const written = await shown(first)
  written.edit({ body: 'Mine' })
  await composers.of(conversationId).send(await shown(conversationId))
  expect([theirs.status, theirs.bodyMarkdown]).toEqual(['sent', 'The prices stay.'])
  expect([mine.status, written.store.getState().edits.body]).toEqual(['staged', 'Mine'])

  // The other conversation is now entered, so the failure below concerns an e-mail that is out of
  // view and has to be reported through the callback.
  composers.enter(conversationId)
  deployment.faults.add({ path: /\/send$/, answer: { status: 422 } })
  await composers.of(first).send(written)
  expect(unsent).toHaveLength(1)
  // The fault is used up, so this attempt succeeds and withdraws the message, which empties the
  // list.
  await composers.of(first).send(written)
  expect([mine.status, unsent]).toEqual(['sent', []])
})

it('says why the drafts could not be read again, and keeps them on screen', async () => {
  stage('a')
  const { open, composer, state, text, clock } = setUp()
  await open()
  deployment.faults.add({ method: 'GET', path: /\/email-drafts$/, cut: 'request' })
  composer.reload()
  await expect.poll(() => state().error).toContain('could not reach the email draft service')
  expect([state().status, text()]).toEqual(['open', 'It leaves on Monday.'])
  await clock.advance(2000)
  await expect.poll(() => state().error).toBe('')
})

it('keeps what somebody types while an agent adds a file', async () => {
  const draft = stage('a')
  const { open, shown, write } = setUp()
  await open()
  const file = { id: 'f', filename: 'Prices.pdf', sizeBytes: 1, source: 'agent_selected' as const }
  // Raises the revision to 2 and leaves the text alone. What is listed then equals what was
  // stored, so the edits are kept without a conflict and saved as revision 3.
  revise(draft, { attachments: [file] })
  await write({ body: 'With prices' })
  await expect
    .poll(() => shown().store.getState())
    .toMatchObject({ hasConflict: false, draft: { revision: '3' } })
  expect(draft.bodyMarkdown).toBe('With prices')
})

it('adds a file that was chosen while the text is still being stored', async () => {
  const draft = stage('a')
  const { open, write, shown } = setUp()
  await open()
  deployment.faults.add({ method: 'PATCH', delayMs: 300 })
  await write({ body: 'With prices' })
  expect(shown().store.getState().isSaving).toBe(true)
  await shown().attach(new File(['98 euro'], 'Prices.txt'))
  expect([draft.bodyMarkdown, draft.attachments[0]?.filename]).toEqual([
    'With prices',
    'Prices.txt',
  ])
})

it('tries again by itself where the connection broke, and knows its own text again', async () => {
  const draft = stage('a')
  const { open, write, shown, clock } = setUp()
  await open()
  // The text arrives and makes revision 2, but the composer does not learn of it. Finding its own
  // words there must not count as somebody else's change, and the revision must stay at 2.
  deployment.faults.add({ method: 'PATCH', cut: 'answer' })
  await write({ body: 'Once' })
  await expect.poll(() => shown().store.getState().hasFailed).toBe(true)
  await clock.advance(5000)
  await expect.poll(() => shown().store.getState().hasFailed).toBe(false)
  expect([draft.bodyMarkdown, draft.revision]).toEqual(['Once', 2])
})

it('keeps an e-mail that could not be discarded', async () => {
  const draft = stage('a')
  const { open, composer, shown, state } = setUp()
  await open()
  deployment.faults.add({ method: 'POST', path: /\/cancel$/, cut: 'request' })
  await composer.discard(shown())
  expect(shown().store.getState().error).toContain('could not reach the email draft service')
  await composer.discard(shown())
  expect([draft.status, state().status]).toEqual(['cancelled', 'closed'])
})

it.each([true, false])(
  'loses no text by closing or leaving (deployment keeps edits: %s)',
  async (keepsEdits) => {
    deployment.settings.keepsEmailDrafts = keepsEdits
    const draft = stage('a')
    const { open, shown, composer, text, end, drafts } = setUp()
    await open()
    shown().edit({ body: 'Just typed' })
    composer.close()
    // Where the deployment keeps no edits, there is nothing to wait for; the text then has to
    // survive in the composer itself.
    if (keepsEdits) await expect.poll(() => draft.bodyMarkdown).toBe('Just typed')
    await open()
    expect(text()).toBe('Just typed')
    shown().edit({ body: 'Typed before leaving' })
    // The session ends right after typing, with no pause in which a save could have started.
    end()

    const next = setUp(drafts)
    await next.open()
    expect(next.text()).toBe('Typed before leaving')
    await next.composer.send(next.shown())
    expect([draft.status, draft.bodyMarkdown]).toEqual(['sent', 'Typed before leaving'])
  },
)

it('loses no more than the last words of somebody who never pauses when the program is killed', async () => {
  stage('a')
  const { open, shown, clock, drafts } = setUp()
  await open()
  // The edits fall at 0, 200 and 400 ms, and the clock stops at 600. Typing never rests for long,
  // yet an earlier text must have reached the disk by then.
  for (const body of ['One', 'One two', 'One two three']) {
    shown().edit({ body })
    await clock.advance(200)
  }
  const userId = deployment.data.people[0]?.id ?? ''
  const onDisk = await drafts.read({ instanceId: deployment.origin, userId })
  // The closing quote is part of the match, so 'One two three' would not pass.
  expect(Object.values(onDisk)).toEqual([expect.stringContaining('"One two"')])
})

it('does not send over an agent where the deployment would not notice', async () => {
  deployment.settings.keepsEmailDrafts = false
  const draft = stage('a')
  const { open, shown, composer } = setUp()
  await open()
  // With edits not kept there, the deployment raises no objection, so the composer has to compare
  // the texts before it sends.
  revise(draft, { bodyMarkdown: 'Theirs' })
  await composer.send(shown())
  expect([draft.status, shown().store.getState().hasConflict]).toEqual(['staged', true])
})

it('takes the focus of nobody who has not just asked for an e-mail', async () => {
  const { composer, tell, state } = setUp()
  composer.open()
  await expect.poll(() => state().status).toBe('unavailable')
  // The earlier request ended without a draft, so this opening is the agent's doing and must leave
  // the focus where it is.
  tell('composeGmail', stage('a'))
  await expect.poll(() => state().status).toBe('open')
  expect(state().takesFocus).toBe(false)
  composer.open()
  expect(state().takesFocus).toBe(true)
})

it('closes for good while drafts are awaited, and by itself when they are sent already', async () => {
  const { composer, tell, state, clock } = setUp()
  const sent = stage('a', { status: 'sent' })
  // Names a draft that was never put into the deployment, so the composer goes on waiting for it.
  tell('attachFilesToEmailDraft', { ...sent, id: 'b' })
  expect(state().status).toBe('loading')
  composer.close()
  await clock.advance(60_000)
  // No timer may be left after closing, or the wait could open the composer again.
  expect([state().status, clock.pending()]).toEqual(['closed', []])
  tell('composeGmail', sent)
  expect(state().status).toBe('loading')
  await expect.poll(() => state().status).toBe('closed')
})
