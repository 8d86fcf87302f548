import type { SampleDeployment } from '@loomwell/sample-deployment'
import { startDeployment } from '@shared/testing/startDeployment'
import { createTestClock, type TestClock } from '@shared/testing/testClock'
import { beforeEach, expect, it, vi } from 'vitest'
import { CLIENT_ID } from '@renderer/services/loomwell/clientId'
import { createDocumentClient } from '@renderer/services/loomwell/knowledge/documentClient'
import { connectAsPage, signInTo } from '@renderer/services/session/testing/signIn'
import { createSaveSession } from './createSaveSession'
import { markdownText } from './documentFormat'

const PATH = 'engineering/Notes/Supplier call.md'
const UPDATE = `/v1/knowledge/documents/${encodeURI(PATH)}/update`
const TEXT = 'one\n\ntwo\n\nthree\n'

let deployment: SampleDeployment
let clock: TestClock
/** Where the document is; somebody may move it. */
let path: string
let shown: string[]
/** What the deployment answers to writes waits for this. */
let answersMayCome: Promise<unknown>

type Person = SampleDeployment['data']['people'][number]

function personCalled(name: string): Person {
  const person = deployment.data.people.find(({ email }) => email.startsWith(`${name}@`))
  if (!person) throw new Error(`Nobody is called ${name}`)
  return person
}
const indexOf = (name: string) => deployment.data.people.indexOf(personCalled(name))
const node = () => deployment.data.knowledge.open(path, personCalled('ines')).node
const stored = () => node().content
const writes = () => deployment.traffic.to('PUT', UPDATE)
const colleagueWrites = (content: string) => {
  const { id, email } = personCalled('ines')
  deployment.data.knowledge.commit(node(), content, { id, label: email })
}

const clientOf = (name: string) =>
  createDocumentClient(connectAsPage(signInTo(deployment, indexOf(name)).session))

async function open() {
  const { session: signIn } = signInTo(deployment, indexOf('maria'))
  const client = createDocumentClient(connectAsPage(signIn))
  const session = createSaveSession(await client.readDocument(PATH), {
    client: {
      ...client,
      async updateDocument(...args) {
        const answer = await client.updateDocument(...args)
        await answersMayCome
        return answer
      },
    },
    clock,
    signal: signIn.signal,
    format: markdownText,
    onStored: () => undefined,
  })
  const leave = session.attach({ showText: (text) => void shown.push(text) })
  return { session, leave, client, state: session.store.getState }
}

function holdAnswers(): () => void {
  let release = () => {}
  answersMayCome = new Promise<void>((resolve) => (release = resolve))
  return release
}

beforeEach(async () => {
  deployment = await startDeployment()
  clock = createTestClock()
  path = PATH
  shown = []
  answersMayCome = Promise.resolve()
  colleagueWrites(TEXT)
})

it('writes 800 ms after the last change, naming the window that wrote', async () => {
  const { session, state } = await open()
  session.edit('on')
  await clock.advance(700)
  session.edit('once')
  await clock.advance(799)
  expect(state()).toMatchObject({ isDirty: true, isSaving: false })
  await clock.advance(1)
  await expect.poll(() => state().isDirty).toBe(false)
  expect(stored()).toBe('once')
  expect(writes()).toMatchObject([{ body: { origin: CLIENT_ID } }])
})

it('looks what has become of a write that nobody answers, and goes on', async () => {
  const { session, state } = await open()
  holdAnswers()
  session.edit('typed')
  const saved = session.save()
  await expect.poll(stored).toBe('typed')
  answersMayCome = Promise.resolve()
  await clock.advance(60_000)
  expect(await saved).toBe(false)
  session.edit('typed on')
  await clock.advance(5000)
  await expect.poll(stored).toBe('typed on')
  await expect.poll(() => state().isDirty).toBe(false)
})

it('stores what was typed when its view is left at once', async () => {
  const { session, leave } = await open()
  session.edit(() => 'typed in a hurry')
  leave()
  await expect.poll(stored).toBe('typed in a hurry')
})

it('writes nothing that was undone in time, and takes back what was already on its way', async () => {
  const { session, state } = await open()
  session.edit('changed')
  session.edit(TEXT)
  expect(state().isDirty).toBe(false)
  expect(await session.save()).toBe(true)
  expect(writes()).toHaveLength(0)

  const release = holdAnswers()
  session.edit('changed')
  const saved = session.save()
  await expect.poll(stored).toBe('changed')
  session.edit(TEXT)
  release()
  expect(await saved).toBe(true)
  expect(stored()).toBe(TEXT)

  deployment.faults.add({ method: 'PUT', cut: 'answer' })
  session.edit('changed')
  await session.save()
  session.edit(TEXT)
  expect(await session.save()).toBe(true)
  expect(stored()).toBe(TEXT)
})

it('sends only the latest of the changes made during a write', async () => {
  const { session, state } = await open()
  const release = holdAnswers()
  session.edit('a')
  await clock.advance(800)
  await expect.poll(stored).toBe('a')
  session.edit('ab')
  await clock.advance(800)
  session.edit('abc')
  await clock.advance(800)
  release()
  await expect.poll(() => state().isDirty).toBe(false)
  expect(writes().map(({ body }) => (body as { content: string }).content)).toEqual(['a', 'abc'])
})

it('joins the change of a colleague, also with what was typed meanwhile', async () => {
  const { session } = await open()
  colleagueWrites(TEXT.replace('three', 'THREE'))
  session.edit(TEXT.replace('one', 'ONE'))
  expect(await session.save()).toBe(true)
  expect(shown).toEqual(['ONE\n\ntwo\n\nTHREE\n'])

  colleagueWrites('ONE\n\ntwo\n\nTHREE\n\nfour\n')
  const release = holdAnswers()
  session.edit('One\n\ntwo\n\nTHREE\n')
  const saved = session.save()
  await expect.poll(stored).toContain('One')
  session.edit('One more\n\ntwo\n\nTHREE\n')
  release()
  expect(await saved).toBe(true)
  expect(stored()).toBe('One more\n\ntwo\n\nTHREE\n\nfour\n')
  expect(shown.at(-1)).toBe(stored())
})

it('keeps what a failure left behind, and writes it when the deployment is back', async () => {
  const { session, state } = await open()
  deployment.faults.add({ method: 'PUT', answer: { status: 403, body: { message: 'Locked' } } })
  session.edit('kept')
  expect(await session.save()).toBe(false)
  expect(state()).toMatchObject({ isDirty: true, saveError: expect.stringContaining('Locked') })
  expect(clock.pending()).toEqual([])

  deployment.faults.add({ method: 'PUT', cut: 'request' })
  expect(await session.save()).toBe(false)
  expect(session.text()).toBe('kept')
  await clock.advance(60_000)
  await expect.poll(stored).toBe('kept')

  // A colleague takes back what came after it: that is no late arrival of the own text.
  session.edit('kept on')
  await session.save()
  colleagueWrites('kept')
  session.edit('kept on and on')
  expect(await session.save()).toBe(false)
  expect(stored()).toBe('kept')
})

it('goes on after an editor that could not write its text out', async () => {
  const { session } = await open()
  const complaints = vi.spyOn(console, 'error').mockReturnValue()
  session.edit(() => {
    throw new Error('An odd table.')
  })
  expect(await session.save()).toBe(false)
  expect(complaints).toHaveBeenCalled()
  session.edit('mended')
  expect(await session.save()).toBe(true)
  expect(stored()).toBe('mended')
})

it('lets nobody else decide what a writer without access had typed', async () => {
  const { session, state } = await open()
  session.edit(TEXT.replace('one', 'ONE'))
  session.setCanEdit(false)
  const theirs = TEXT.replace('three', 'THREE')
  colleagueWrites(theirs)
  session.receive(await clientOf('ines').readDocument(PATH))
  expect(await session.save()).toBe(false)
  expect(state()).toMatchObject({ stored: { content: theirs }, isDirty: true })

  // It goes on by itself, though nothing more is typed.
  session.setCanEdit(true)
  await clock.advance(800)
  await expect.poll(stored).toBe('ONE\n\ntwo\n\nTHREE\n')
})

it('writes only what somebody asked for while live sync is off', async () => {
  const { session, state } = await open()
  session.setAutomatic(false)
  session.edit('first')
  await clock.advance(60_000)
  expect(stored()).toBe(TEXT)

  const release = holdAnswers()
  const saved = session.save()
  await expect.poll(stored).toBe('first')
  session.edit('second')
  release()
  await saved
  expect(state().isDirty).toBe(true)
  expect(stored()).toBe('first')
})

it('offers nothing that was still on its way when its page was closed', async () => {
  const { session, state, leave } = await open()
  session.setAutomatic(false)
  session.edit('saved')
  const release = holdAnswers()
  const saved = session.save()
  leave()
  expect(state().leftOver).toHaveLength(1)
  release()
  await saved
  expect([stored(), state().leftOver]).toEqual(['saved', []])
})

it('takes changes of an editor that could not show the newest text yet', async () => {
  const { session, client } = await open()
  colleagueWrites('ONE\n\ntwo\n\nthree\n')
  session.receive(await client.readDocument(PATH))
  session.editBehind('one\n\ntwo\n\nthree and me\n', TEXT)
  await session.save()
  expect(stored()).toBe('ONE\n\ntwo\n\nthree and me\n')
})

it('writes nothing while access is verified, and everything afterwards', async () => {
  const { session, state } = await open()
  const check = { path: PATH, accessChange: 5 }
  session.edit('waiting')
  session.checkAccess({ ...check, status: 'pending' })
  await clock.advance(5000)
  expect(await session.save()).toBe(false)
  session.checkAccess({ ...check, accessChange: 4, status: 'allowed' })
  session.checkAccess({ path: 'another.md', accessChange: 9, status: 'allowed' })
  expect(state().access).toBe('pending')
  expect(writes()).toHaveLength(0)
  session.checkAccess({ ...check, status: 'allowed' })
  await clock.advance(800)
  await expect.poll(stored).toBe('waiting')
})

const STALE = { method: 'PUT', answer: { status: 409, body: { code: 'stale_revision' } } }

it('writes again on a newer revision of the same text, and asks the person the third time', async () => {
  const { session, state } = await open()
  deployment.faults.add(STALE)
  session.edit('mine')
  expect(await session.save()).toBe(true)
  expect(writes()).toHaveLength(2)

  deployment.faults.add({ ...STALE, times: 3 })
  session.edit('a')
  expect(await session.save()).toBe(false)
  expect(writes()).toHaveLength(5)
  const { resolve } = state()
  expect(resolve).not.toHaveProperty('conflictId')
  expect(resolve?.mergedContent).toBe('<<<<<<< mine\na\n=======\nmine\n>>>>>>> theirs\n')
  await session.resolveConflict('both')
  expect(stored()).toBe('both')
  expect(state()).toMatchObject({ resolve: null, isDirty: false })
})

it('asks nobody about neighbouring lines that two people have changed', async () => {
  colleagueWrites('- one\n- two\n')
  const { session, state } = await open()
  colleagueWrites('- one\n- two by Ines\n')
  session.edit('- one by Maria\n- two\n')
  expect(await session.save()).toBe(true)
  expect(stored()).toBe('- one by Maria\n- two by Ines\n')
  expect(state()).toMatchObject({ resolve: null, conflicts: [] })
})

async function openWithConflict() {
  const opened = await open()
  colleagueWrites(TEXT.replace('two', 'two by Ines'))
  opened.session.edit(TEXT.replace('two', 'two by Maria'))
  expect(await opened.session.save()).toBe(false)
  return opened
}

it('holds every write while a conflict is resolved, and loses no late key', async () => {
  const { session, state } = await openWithConflict()
  expect(state().conflicts).toHaveLength(1)
  session.edit(`${TEXT.replace('two', 'two by Maria')}late\n`)
  await clock.advance(5000)
  expect(writes()).toHaveLength(1)
  await session.resolveConflict(TEXT.replace('two', 'two by both'))
  expect(state()).toMatchObject({ resolve: null, conflicts: [] })
  expect(await session.save()).toBe(true)
  expect(stored()).toBe(`${TEXT.replace('two', 'two by both')}late\n`)
})

it('keeps the own lines of a conflict, and what others write elsewhere meanwhile', async () => {
  const { session, state } = await openWithConflict()
  colleagueWrites(TEXT.replace('two', 'two by Ines').replace('three', 'three by Ines'))
  await session.keepMine()
  expect(state()).toMatchObject({ resolve: null, isDirty: false })
  expect(stored()).toBe(TEXT.replace('two', 'two by Maria').replace('three', 'three by Ines'))
})

it('joins two texts itself where the deployment only says that there is a newer one', async () => {
  const { session, state } = await open()
  colleagueWrites(TEXT.replace('three', 'three by Ines'))
  deployment.faults.add(STALE)
  session.edit(TEXT.replace('one', 'ONE'))
  expect(await session.save()).toBe(true)
  expect(stored()).toBe('ONE\n\ntwo\n\nthree by Ines\n')

  colleagueWrites('ONE\n\ntwo\n\n3\n')
  deployment.faults.add(STALE)
  session.edit('ONE\n\ntwo\n\nthree by Maria\n')
  expect(await session.save()).toBe(false)
  colleagueWrites('ONE\n\n2\n\n3\n')
  deployment.faults.add(STALE)
  await session.keepMine()
  expect(state()).toMatchObject({ resolve: null, isDirty: false })
  expect(stored()).toBe('ONE\n\n2\n\nthree by Maria\n')
})

it('puts an image that arrives during a conflict into what comes of it', async () => {
  const { session } = await openWithConflict()
  const image = '![a](loomwell-image:a)\n'
  session.insertImages(TEXT.replace('two', 'two by Maria') + image)
  await session.resolveConflict(TEXT.replace('two', 'two by Ines'))
  expect(await session.save()).toBe(true)
  expect(stored()).toBe(TEXT.replace('two', 'two by Ines') + image)
})

it('gives up the own text for the latest, and only once that is there', async () => {
  const { session, state, client } = await openWithConflict()
  deployment.faults.add({ method: 'GET', cut: 'request' })
  await session.loadLatest()
  expect(state()).toMatchObject({ resolve: null, isDirty: true, saveError: expect.any(String) })
  expect(session.text()).toContain('by Maria')

  const [conflict] = await client.listConflicts(PATH)
  expect(await session.save()).toBe(false)
  await session.loadLatest()
  expect(state()).toMatchObject({ resolve: null, isDirty: false, saveError: '' })
  expect(shown.at(-1)).toContain('by Ines')

  if (conflict) await session.openConflict(conflict)
  expect(state().resolve?.conflictId).toEqual(conflict?.conflict_id ?? 'a conflict')
})

it('keeps what was typed since somebody asked for the latest text', async () => {
  const { session, state } = await openWithConflict()
  const release = deployment.faults.hold({ method: 'GET' })
  const loaded = session.loadLatest()
  session.edit(`${TEXT.replace('two', 'two by Maria')}\nfour\n`)
  release()
  await loaded
  expect(state().resolve).toBeNull()
  expect(await session.save()).toBe(true)
  expect(stored()).toBe(`${TEXT.replace('two', 'two by Ines')}\nfour\n`)
})

it('never writes over a colleague because the latest text could not be read', async () => {
  const { session, state } = await open()
  const release = holdAnswers()
  colleagueWrites(TEXT.replace('three', 'three by Ines'))
  session.edit(TEXT.replace('one', 'ONE'))
  const saved = session.save()
  await expect.poll(stored).toContain('ONE')
  session.edit(TEXT.replace('one', 'ONE').replace('three', 'three by Maria'))
  release()
  expect(await saved).toBe(false)
  deployment.faults.add({ method: 'GET', cut: 'request' })
  await session.loadLatest()
  expect(await session.save()).toBe(false)
  expect(state().resolve?.mergedContent).toContain('three by Maria')
  expect(state().resolveError).not.toBe('')
  expect(stored()).toContain('three by Ines')
})

const cite = (id: string) => ({
  reference_id: id,
  type: 'web_search_result',
  title: id,
  url: `https://example.org/${id}`,
})
const sources = (...ids: string[]) =>
  `<!-- loomwell:references:v1\n${JSON.stringify({ version: 1, references: ids.map(cite) })}\n-->\n`

it('leaves the sources of a document alone, and joins those of two writers by itself', async () => {
  const before = `[cite:aaaaaaaaaa]\n\nmiddle\n\nend\n\n${sources('aaaaaaaaaa')}`
  colleagueWrites(before)
  const { session, state } = await open()
  expect(session.text()).toBe('[cite:aaaaaaaaaa]\n\nmiddle\n\nend')
  session.edit('[cite:aaaaaaaaaa]\n\nMiddle\n\nend')
  await session.save()
  expect(stored()).toBe(before.replace('middle', 'Middle'))

  colleagueWrites(
    `[cite:aaaaaaaaaa]\n\nMiddle [cite:bbbbbbbbbb]\n\nend\n\n${sources('aaaaaaaaaa', 'bbbbbbbbbb')}`,
  )
  session.edit('gone\n\nMiddle\n\nend')
  expect(await session.save()).toBe(true)
  expect(state().resolve).toBeNull()
  expect(stored()).toContain('gone\n\nMiddle [cite:bbbbbbbbbb]\n\nend')
  expect(stored()).toContain('example.org/bbbbbbbbbb')
  expect(stored()).not.toContain('example.org/aaaaaaaaaa')
})

it('never goes back to a text that was read before the last write', async () => {
  const { session, state, client } = await open()
  colleagueWrites(TEXT.replace('three', 'THREE'))
  const early = await client.readDocument(PATH)
  session.edit(TEXT.replace('one', 'ONE'))
  await session.save()
  session.receive(early)
  await session.save()
  expect(state().stored.content).toBe('ONE\n\ntwo\n\nTHREE\n')
  colleagueWrites('news')
  session.receive(await client.readDocument(PATH))
  await expect.poll(() => shown.at(-1)).toBe('news')
})

it('follows a document that somebody moves', async () => {
  const { session, state } = await open()
  node().path = path = 'engineering/Notes/Moved.md'
  session.edit('after the move')
  expect(await session.save()).toBe(true)
  expect(state().path).toBe(path)
  expect(stored()).toBe('after the move')
})
