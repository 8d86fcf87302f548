import type { SampleDeployment } from '@loomwell/sample-deployment'
import { startDeployment } from '@shared/testing/startDeployment'
import { createTestClock } from '@shared/testing/testClock'
import { beforeEach, expect, it, vi } from 'vitest'
import { createDocumentClient } from '@renderer/services/loomwell/knowledge/documentClient'
import { createPageDraftKeeper } from '@renderer/services/drafts/draftKeeper'
import { signInTo, testConnection } from '@renderer/services/session/testing/signIn'
import { createInstanceRoster } from '@renderer/services/session/instanceRoster'
import { pageText } from '../saving/documentFormat'
import { saveSessionsOf } from '../saving/saveSessions'
import { createLivePage } from './createLivePage'

const PATH = 'company/Launch board.html'
const ROOT = `<main data-sync-root>
  <p>One &mdash; 1</p>
  <p>Two</p>
  <p>Three</p>
</main>`
const PAGE = `<!doctype html>\n<title>Board</title>\n<style></style>\n${ROOT}\n<footer></footer>\n`

let deployment: SampleDeployment
beforeEach(async () => {
  deployment = await startDeployment()
  agentWrites(PAGE)
})

const maria = () => {
  const [person] = deployment.data.people
  if (!person) throw new Error('Nobody works here.')
  return person
}
const node = (path = PATH) => deployment.data.knowledge.open(path, maria()).node
const agentWrites = (content: string, path = PATH) =>
  deployment.data.knowledge.commit(node(path), content, { id: 'agent', label: 'Agent' })

/** The frame of somebody who has the page open. */
async function open({ isLive = true, drafts = createPageDraftKeeper(), path = PATH } = {}) {
  const { session: signIn, person, end } = signInTo(deployment)
  const clock = createTestClock()
  const roster = createInstanceRoster(undefined)
  const connection = testConnection(signIn, { drafts, clock, roster })
  const client = createDocumentClient(connection.transport)
  const sessions = saveSessionsOf(connection)
  const record = await client.readDocument(path)
  const session = sessions.of(record, pageText)
  const letGo = sessions.hold(session)
  await new Promise(setImmediate)
  const onLost = vi.fn()
  const page = createLivePage(session, onLost)
  page.setLive(isLive)
  const closePage = page.start()
  const loaded = () => page.store.getState().loaded
  const touched = new Map<object, string>()
  /** The browser's own spelling of the editable part. */
  const browserRoot = (html: string) =>
    (/<main[^]*<\/main>/.exec(html)?.[0] ?? '')
      .replaceAll('&mdash;', '—')
      .replace('data-sync-root', 'data-sync-root=""')
  return {
    session,
    page,
    clock,
    state: session.store.getState,
    loaded,
    onLost,
    /** Changes a word of what the frame shows. */
    change(
      word: string,
      to: string,
      type: 'lw:dirty' | 'lw:commit' = 'lw:commit',
      frame = loaded(),
    ) {
      const before = touched.get(frame) ?? browserRoot(frame.html)
      if (!touched.has(frame)) frame.receive({ type: 'lw:before', html: before })
      const html = before.replace(word, to)
      touched.set(frame, html)
      if (type === 'lw:commit') frame.receive({ type: 'lw:dirty', html })
      frame.receive({ type, html })
    },
    hearNews: async () => session.receive(await client.readDocument(path)),
    close() {
      closePage()
      letGo()
    },
    async kill() {
      const owner = { instanceId: deployment.origin, userId: person.id }
      const onDisk = createPageDraftKeeper()
      for (const [chat, text] of Object.entries(await drafts.read(owner)))
        await onDisk.write({ ...owner, chat, text })
      end()
      return onDisk
    },
  }
}

it('stores the newest change when another one comes during a slow write', async () => {
  const { change, state, page, session } = await open()
  const frame = page.store.getState().loaded
  deployment.faults.add({ method: 'PUT', delayMs: 80 })
  change('One', 'ONE')
  await expect.poll(() => state().isSaving).toBe(true)
  change('Two', 'TWO')
  expect(await session.save()).toBe(true)
  expect(node().content).toBe(PAGE.replace('One', 'ONE').replace('Two', 'TWO'))
  expect(page.store.getState().loaded).toBe(frame)
})

it('keeps two documents apart, however slow one of them is', async () => {
  const other = 'engineering/Notes/Supplier call.md'
  agentWrites(PAGE.replace('Board', 'Other'), other)
  const first = await open()
  deployment.faults.add({ method: 'PUT', delayMs: 80 })
  first.change('One', 'A')
  const second = await open({ path: other })
  second.change('One', 'B')
  expect([await first.session.save(), await second.session.save()]).toEqual([true, true])
  expect(node().content).toBe(PAGE.replace('One', 'A'))
  expect(node(other).content).toBe(PAGE.replace('Board', 'Other').replace('One', 'B'))
})

it('puts images into the newest text, both of two', async () => {
  const { change, session, page } = await open()
  change('Two', 'Two words')
  await session.save()
  for (const id of [1, 2])
    page.insertImage((html) => html.replace('</main>', `<img src="loomwell-image:${id}"></main>`))
  expect(await session.save()).toBe(true)
  const images = '<img src="loomwell-image:1"><img src="loomwell-image:2"></main>'
  expect(node().content).toBe(PAGE.replace('Two', 'Two words').replace('</main>', images))
})

it('takes in a new head while somebody types, and shows it once they leave the field', async () => {
  const { change, session, loaded, hearNews } = await open()
  const frame = loaded()
  frame.receive({ type: 'lw:editing', isEditing: true })
  change('One', 'One and', 'lw:dirty')
  agentWrites(PAGE.replace('<style></style>', '<style>p { color: teal }</style>'))
  await hearNews()
  change('One and', 'One and more')
  expect(await session.save()).toBe(true)
  const both = PAGE.replace('<style></style>', '<style>p { color: teal }</style>')
  expect(node().content).toBe(both.replace('One', 'One and more'))
  expect(loaded()).toBe(frame)
  change('One and more', 'One and more still')
  expect(await session.save()).toBe(true)
  frame.receive({ type: 'lw:editing', isEditing: false })
  expect(loaded().html).toBe(both.replace('One', 'One and more still'))
  expect(node()).toMatchObject({ content: loaded().html, conflicts: [] })
})

it('leaves the page to somebody who is in the next field before a newer one could be seen', async () => {
  const { change, session, loaded, hearNews } = await open()
  const frame = loaded()
  const setEditing = (isEditing: boolean) => frame.receive({ type: 'lw:editing', isEditing })
  setEditing(true)
  agentWrites(PAGE.replace('Three', 'News'))
  await hearNews()
  setEditing(false)
  expect(loaded()).not.toBe(frame)
  setEditing(true)
  expect(loaded()).toBe(frame)
  change('Two', 'Two words')
  expect(await session.save()).toBe(true)
  setEditing(false)
  expect(loaded().html).toBe(PAGE.replace('Two', 'Two words').replace('Three', 'News'))
  expect(node().content).toBe(loaded().html)
})

it('writes nothing that was undone', async () => {
  const { change, session } = await open()
  change('One', 'Ome', 'lw:dirty')
  change('Ome', 'One')
  expect(await session.save()).toBe(true)
  expect(node().content).toBe(PAGE)
  expect(deployment.traffic.to('PUT', `/v1/knowledge/documents/${encodeURI(PATH)}/update`)).toEqual(
    [],
  )
})

it('says so when a page is edited in a part that it only draws itself', async () => {
  agentWrites(`<script>/* draws <main data-sync-root> */</script>\n`)
  const { loaded, onLost, state } = await open()
  loaded().receive({ type: 'lw:before', html: ROOT })
  loaded().receive({ type: 'lw:dirty', html: ROOT.replace('One', 'ONE') })
  loaded().receive({ type: 'lw:commit', html: ROOT.replace('One', 'ONE') })
  expect(onLost).toHaveBeenCalledOnce()
  expect(state().isDirty).toBe(false)
})

it('offers what a crash left over, and keeps it while something else is written', async () => {
  const before = await open()
  before.change('One', 'lost?', 'lw:dirty')
  await before.clock.advance(600)
  expect(node().content).toBe(PAGE)
  const second = await open({ drafts: await before.kill() })
  expect(second.loaded().html).toBe(PAGE)
  expect(second.state().leftOver).toHaveLength(1)
  second.change('Three', 'THREE')
  await second.session.save()
  await second.clock.advance(600)

  const third = await open({ drafts: await second.kill() })
  expect(third.state().leftOver).toHaveLength(1)
  third.session.restoreLeftOver()
  expect(await third.session.save()).toBe(true)
  expect(node().content).toBe(PAGE.replace('One', 'lost?').replace('Three', 'THREE'))
  expect(third.loaded().html).toBe(node().content)
})

it('writes only when asked without live sync, and offers the rest to whoever comes back', async () => {
  const { change, clock, state, close, session } = await open({ isLive: false })
  deployment.faults.add({ method: 'PUT', delayMs: 50 })
  change('One', '1')
  await clock.advance(10_000)
  expect([node().content, state().isDirty]).toEqual([PAGE, true])
  const saved = session.save()
  await expect.poll(() => state().isSaving).toBe(true)
  change('Two', '2')
  await saved
  expect(node().content).toBe(PAGE.replace('One', '1'))
  expect(state().isDirty).toBe(true)
  close()
  await clock.advance(10_000)
  expect(node().content).toBe(PAGE.replace('One', '1'))
  expect(state().leftOver).toHaveLength(1)
})

it('has nothing left to save without live sync when a change is taken back, or told again once it is stored', async () => {
  const { change, state, session } = await open({ isLive: false })
  change('One', 'ONE')
  expect(state().isDirty).toBe(true)
  change('ONE', 'One')
  expect(state().isDirty).toBe(false)
  change('Two', 'TWO', 'lw:dirty')
  await session.save()
  change('TWO', 'TWO')
  expect([state().isDirty, node().content]).toEqual([false, PAGE.replace('Two', 'TWO')])
})

it('hears the last letter typed into a frame that is already being replaced', async () => {
  const { change, session, page, loaded } = await open()
  change('One', 'One a', 'lw:dirty')
  const old = loaded()
  page.insertImage((html) => html.replace('</main>', '<img></main>'))
  change('One a', 'One ab', 'lw:commit', old)
  expect(await session.save()).toBe(true)
  expect(node().content).toBe(PAGE.replace('One', 'One ab').replace('</main>', '<img></main>'))
  expect(loaded().html).toBe(node().content)
})

it('asks about a line that somebody else has changed too, and shows what came of it', async () => {
  const { change, session, state, loaded } = await open()
  agentWrites(PAGE.replace('One', 'Theirs'))
  change('One', 'Mine')
  expect(await session.save()).toBe(false)
  expect(state().resolve?.mergedContent).toContain('Theirs')
  expect(node().content).toBe(PAGE.replace('One', 'Theirs'))
  // The last letter before the frame was made inert.
  change('Three', 'Three!')
  await session.resolveConflict(PAGE.replace('One', 'Both'))
  await session.save()
  expect(node().content).toBe(PAGE.replace('One', 'Both').replace('Three', 'Three!'))
  expect(loaded().html).toBe(node().content)
})

it('shows what was done in a page that loads itself anew, and keeps it with what comes after', async () => {
  const { change, session, loaded } = await open()
  const frame = loaded()
  frame.receive({ type: 'lw:start' })
  change('One', 'ONE')
  await session.save()
  frame.receive({ type: 'lw:start' })
  expect(loaded().html).toBe(PAGE.replace('One', 'ONE'))
  // Somebody is quicker than the next frame.
  const shown = ROOT.replace('data-sync-root', 'data-sync-root=""').replace('&mdash;', '—')
  frame.receive({ type: 'lw:before', html: shown })
  for (const words of ['TW', 'TWO'])
    frame.receive({ type: 'lw:commit', html: shown.replace('Two', words) })
  expect(await session.save()).toBe(true)
  expect(node().content).toBe(PAGE.replace('One', 'ONE').replace('Two', 'TWO'))
})

it('keeps the text of somebody who loses the right to edit, and shows it when that is back', async () => {
  const { change, session, page, loaded, hearNews } = await open()
  change('One', 'Mine', 'lw:dirty')
  const setCanEdit = (canEdit: boolean) => {
    session.setCanEdit(canEdit)
    page.setCanEdit(canEdit)
  }
  setCanEdit(false)
  expect(loaded().html).toBe(PAGE)
  agentWrites(PAGE.replace('Three', 'News'))
  await hearNews()
  expect(loaded().html).toBe(PAGE.replace('Three', 'News'))
  change('Two', 'Only tried')
  setCanEdit(true)
  expect(loaded().html).toBe(PAGE.replace('One', 'Mine'))
  expect(await session.save()).toBe(true)
  expect(node().content).toBe(PAGE.replace('One', 'Mine').replace('Three', 'News'))
  // They are quicker than the next frame, and what they had only tried stays behind.
  const old = loaded()
  setCanEdit(false)
  change('Mine', 'Mine!', 'lw:dirty', old)
  setCanEdit(true)
  change('Two', '2', 'lw:commit', old)
  expect(await session.save()).toBe(true)
  expect(node().content).toBe(
    PAGE.replace('One', 'Mine').replace('Two', '2').replace('Three', 'News'),
  )
})
