import type { SampleDeployment } from '@loomwell/sample-deployment'
import { startDeployment } from '@shared/testing/startDeployment'
import { createTestClock } from '@shared/testing/testClock'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { createDocumentClient } from '@renderer/services/loomwell/knowledge/documentClient'
import { createPageDraftKeeper } from '@renderer/services/drafts/draftKeeper'
import { createInstanceRoster } from '@renderer/services/session/instanceRoster'
import { signInTo, testConnection } from '@renderer/services/session/testing/signIn'
import { markdownText, pageText } from './documentFormat'
import { saveSessionsOf } from './saveSessions'

const PATH = 'engineering/Notes/Supplier call.md'
const TEXT = 'one\n\ntwo\n\nthree\n'

let deployment: SampleDeployment
beforeEach(async () => {
  deployment = await startDeployment()
  colleagueWrites(TEXT)
})
afterEach(() => vi.unstubAllGlobals())

function node() {
  const [maria] = deployment.data.people
  if (!maria) throw new Error('Nobody works here.')
  return deployment.data.knowledge.open(PATH, maria).node
}
const colleagueWrites = (content: string) =>
  deployment.data.knowledge.commit(node(), content, { id: 'ines', label: 'Ines' })

/** A window of the program on this document. What it keeps on the disk is there for the next one. */
async function openWindow(drafts = createPageDraftKeeper(), format = markdownText) {
  const { session: signIn, person, end } = signInTo(deployment)
  const clock = createTestClock()
  const roster = createInstanceRoster(undefined)
  const connection = testConnection(signIn, { drafts, clock, roster })
  const document = await createDocumentClient(connection.transport).readDocument(PATH)
  const sessions = saveSessionsOf(connection)
  const session = sessions.of(document, format)
  const leave = sessions.hold(session)
  // It looks for what was left over.
  await new Promise(setImmediate)
  const owner = { instanceId: deployment.origin, userId: person.id }
  return {
    session,
    clock,
    roster,
    leave,
    state: session.store.getState,
    readDocument: () => createDocumentClient(connection.transport).readDocument(PATH),
    async kill() {
      const onDisk = createPageDraftKeeper()
      for (const [chat, text] of Object.entries(await drafts.read(owner)))
        await onDisk.write({ ...owner, chat, text })
      end()
      return onDisk
    },
  }
}

type Window = Awaited<ReturnType<typeof openWindow>>
const byMaria = TEXT.replace('two', 'two by Maria')

it('loses no more than the last words of somebody who never pauses', async () => {
  const before = await openWindow()
  for (const words of ['One', 'One and', 'One and more']) {
    before.session.edit(TEXT.replace('one', words))
    await before.clock.advance(200)
  }
  const { session, clock } = await openWindow(await before.kill())
  expect(session.text()).toBe(TEXT.replace('one', 'One and'))
  await clock.advance(800)
  await expect.poll(() => node().content).toBe(TEXT.replace('one', 'One and'))
})

it('offers what was left of a page, and writes it only when it is wanted', async () => {
  const before = await openWindow(undefined, pageText)
  before.session.edit('typed')
  await before.clock.advance(600)
  const after = await openWindow(await before.kill(), pageText)
  await after.clock.advance(60_000)
  expect([node().content, after.state().leftOver.length]).toEqual([TEXT, 1])
  after.session.restoreLeftOver()
  expect(await after.session.save()).toBe(true)
  expect([node().content, after.state().leftOver.length]).toEqual(['typed', 0])
})

it('goes on with the same conflict, and with what was made of it', async () => {
  const before = await openWindow()
  colleagueWrites(TEXT.replace('two', 'two by Ines'))
  before.session.edit(TEXT.replace('two', 'two by Maria'))
  expect(await before.session.save()).toBe(false)
  await before.clock.advance(500)
  const early = await before.kill()
  const parked = before.state().resolve

  const second = await openWindow(early)
  expect(await second.session.save()).toBe(false)
  expect(second.state().resolve).toEqual(parked)
  second.session.keepJoined('half of it')
  await second.clock.advance(500)

  const third = await openWindow(await second.kill())
  expect(await third.session.save()).toBe(false)
  expect(third.state().resolve).toEqual({ ...parked, joinedText: 'half of it' })
  expect(node().conflicts).toHaveLength(1)
  await third.session.resolveConflict('two by both')
  expect(node()).toMatchObject({ content: 'two by both', conflicts: [{ status: 'resolved' }] })
  await third.clock.advance(500)
  expect((await openWindow(await third.kill())).state().isDirty).toBe(false)
})

it.each([
  ['the deployment knows of', async ({ session }: Window) => session.edit(byMaria)],
  [
    'only the window knew of',
    async ({ session, readDocument }: Window) => {
      session.receive(await readDocument())
      session.editBehind(byMaria, TEXT)
    },
  ],
])('writes over nobody after a crash in a conflict that %s', async (_, type) => {
  const before = await openWindow()
  colleagueWrites(TEXT.replace('two', 'two by Ines'))
  await type(before)
  expect(await before.session.save()).toBe(false)
  before.session.edit(`${byMaria}late\n`)
  before.session.keepJoined('half of it')
  await before.clock.advance(500)

  const { session, state } = await openWindow(await before.kill())
  expect(await session.save()).toBe(false)
  const { mergedContent, joinedText } = state().resolve ?? {}
  expect([mergedContent, joinedText]).toEqual([before.state().resolve?.mergedContent, 'half of it'])
  expect(node().content).toBe(TEXT.replace('two', 'two by Ines'))
  await session.resolveConflict(TEXT.replace('two', 'two by both'))
  expect(await session.save()).toBe(true)
  expect(node().content).toBe(`${TEXT.replace('two', 'two by both')}late\n`)
})

it('holds nobody up with their own text when it had arrived, whatever was typed after it', async () => {
  const before = await openWindow()
  deployment.faults.add({ method: 'PUT', cut: 'answer' })
  before.session.edit(TEXT.replace('one', 'One'))
  expect(await before.session.save()).toBe(false)
  before.session.edit(TEXT.replace('one', 'One more'))
  await before.clock.advance(500)
  const { session } = await openWindow(await before.kill())
  expect(await session.save()).toBe(true)
  expect(node()).toMatchObject({ content: TEXT.replace('one', 'One more'), conflicts: [] })
})

it.each(['one by Ines', 'one'])(
  'leaves alone what a colleague made of a text since it was sent: %j',
  async (theirs) => {
    const before = await openWindow()
    before.session.edit(TEXT.replace('one', 'one by Maria'))
    await before.clock.advance(500)
    const onDisk = await before.kill()
    // The window was closed while it was written.
    colleagueWrites(TEXT.replace('one', 'one by Maria'))
    colleagueWrites(TEXT.replace('one', theirs))
    const { session } = await openWindow(onDisk)
    expect(await session.save()).toBe(true)
    expect(node()).toMatchObject({ content: TEXT.replace('one', theirs), conflicts: [] })
  },
)

it('parks a text once when the answer to it was lost', async () => {
  const { session, state } = await openWindow()
  colleagueWrites(TEXT.replace('two', 'two by Ines'))
  deployment.faults.add({ method: 'PUT', cut: 'answer' })
  session.edit(TEXT.replace('two', 'two by Maria'))
  expect([await session.save(), await session.save()]).toEqual([false, false])
  expect(state().resolve?.conflictId).toBe(node().conflicts[0]?.conflict_id)
  expect(node().conflicts).toHaveLength(1)
})

it('leaves a text to the window that still writes it, and takes over that of a closed one', async () => {
  const drafts = createPageDraftKeeper()
  const { person } = signInTo(deployment)
  const owner = { instanceId: deployment.origin, userId: person.id }
  const base = { revision: node().revision, content: TEXT }
  const keep = (page: string, text: string) =>
    drafts.write({
      ...owner,
      chat: `document:${node().id}:${page}`,
      text: JSON.stringify({ base, text }),
    })
  await keep('open', TEXT.replace('one', 'ONE'))
  await keep('closed', TEXT.replace('two', 'TWO'))
  await keep('closed too', TEXT.replace('three', 'THREE'))
  const query = async () => ({ held: [{ name: 'open' }] })
  vi.stubGlobal('navigator', { locks: { query, request: async () => undefined } })
  const { session } = await openWindow(drafts)
  expect(session.text()).toBe('one\n\nTWO\n\nTHREE\n')
  expect(Object.keys(await drafts.read(owner))).toHaveLength(2)
})

it('is stored before a log-out, which a text that cannot be stored holds up once', async () => {
  const { session, roster, clock } = await openWindow()
  session.edit('just typed')
  await roster.readyToLeave('logout')
  expect(node().content).toBe('just typed')
  session.setCanEdit(false)
  session.edit('kept')
  await roster.readyToLeave('switch')
  const message = '“Supplier call.md” has changes'
  await expect(roster.readyToLeave('logout')).rejects.toThrow(message)
  await clock.advance(60_000)
  await expect(roster.readyToLeave('logout')).rejects.toThrow(message)
  await roster.readyToLeave('logout')
})

it('holds up a log-out once for what a crash has left in a document that nobody has opened since', async () => {
  const before = await openWindow()
  before.session.edit('typed')
  await before.clock.advance(500)
  const drafts = await before.kill()
  const { session: signIn } = signInTo(deployment)
  const roster = createInstanceRoster(undefined)
  saveSessionsOf(testConnection(signIn, { drafts, clock: createTestClock(), roster }))
  await expect(roster.readyToLeave('logout')).rejects.toThrow('“Supplier call.md” has changes')
  await roster.readyToLeave('logout')
})

it('holds up a log-out once for a page whose changes nobody has saved', async () => {
  const { session, roster, leave } = await openWindow(undefined, pageText)
  session.setAutomatic(false)
  session.edit('typed')
  leave()
  await expect(roster.readyToLeave('logout')).rejects.toThrow('“Supplier call.md” has changes')
  await roster.readyToLeave('logout')
  expect(node().content).toBe(TEXT)
})
