/*
 * Tests the draft editor against a started deployment, with a real catalogue between the two. All
 * tests share the deployment, the connection and the catalogue, so a draft or typed text that one
 * leaves behind is there for the next; several therefore end by discarding. Changes by others are
 * made directly in the deployment's data, and the page learns of them when the catalogue refreshes
 * or the editor updates.
 */
import { anything } from '@shared/json/checks'
import { atEnd } from '@shared/testing/atEnd'
import { startDeployment } from '@shared/testing/startDeployment'
import { expect, it } from 'vitest'
import { until } from '@renderer/kit/lib/until'
import { createPageDraftKeeper } from '@renderer/services/drafts/draftKeeper'
import { keptValuesOf } from '@renderer/services/drafts/keptValues'
import { signInTo, testConnection } from '@renderer/services/session/testing/signIn'
import { createAgentCatalogue } from '../catalogue/createAgentCatalogue'
import { createDraftEditor } from './createDraftEditor'
import type { DraftForm } from './draftForm'

const deployment = await startDeployment()
const connection = testConnection(signInTo(deployment).session, { drafts: createPageDraftKeeper() })
const catalogue = createAgentCatalogue(connection)
atEnd(catalogue.start())
// Capabilities and agents both have to be there before the first test opens a form.
await until(catalogue.choices.capabilities.store, ({ data }) => data !== null)
await until(catalogue.agents.store, ({ data }) => data !== null)

/**
 * Returns the deployment's own record, not a copy: tests assign to it to play somebody else, and
 * later reads show what was committed.
 */
const stored = (selector: string) => {
  const agent = deployment.data.agents.find(({ key }) => key === selector)
  if (!agent) throw new Error(`There is no agent ${selector}`)
  return agent
}

/** Opens the form of an agent as the page does. */
async function open(selector: string) {
  // Comes before the editor is made, so that there is a draft for it to load.
  await catalogue.openDraft(selector)
  const editor = createDraftEditor({
    connection,
    catalogue,
    selector,
    builderChatId: () => 'chat',
  })
  // Is handed to `atEnd` and also returned, because some tests close the form midway.
  const close = editor.start()
  atEnd(close)
  const state = editor.store.getState
  // The form is null until it has loaded, and typing before that would do nothing.
  await expect.poll(() => state().form).not.toBeNull()
  // Changes the given fields of the form as it is now, so words typed earlier in other fields are
  // kept.
  const type = (change: Partial<DraftForm>) => {
    const { form } = state()
    if (form) editor.change({ ...form, ...change })
  }
  return { ...editor, state, close, type }
}

/** Somebody else changes the draft, and the page hears of it. */
async function changeElsewhere(selector: string, instructions: string) {
  const { draft } = stored(selector)
  if (!draft) throw new Error('There is no draft.')
  // The new text doubles as the hash, so the hash changes along with the words.
  Object.assign(draft, { instructions, content_hash: instructions })
  draft.draft_version += 1
  catalogue.refreshSoon()
  // Waits until the page itself knows the new text; checks made sooner could pass just because
  // nothing had arrived.
  await expect.poll(() => catalogue.find(selector)?.draft?.instructions).toBe(instructions)
}

it('commits what a person has typed together with what the Builder wrote meanwhile', async () => {
  const editor = await open('researcher')
  const { instructions } = stored('researcher')
  editor.type({ name: 'Reader' })
  await changeElsewhere('researcher', `${instructions}\nName the source.`)
  // Two different fields were changed, so both changes fit together and there is nothing to warn
  // of.
  expect(editor.state()).toMatchObject({ notice: '', form: { name: 'Reader' } })
  expect(await editor.update()).toBe(true)
  expect(stored('researcher')).toMatchObject({
    name: 'Reader',
    instructions: `${instructions}\nName the source.`,
    draft: null,
  })
  expect(editor.state().isOver).toBe(true)
})

it('says in which field both were at work, and leaves people their own words', async () => {
  const editor = await open('editor')
  editor.type({ instructions: 'My words' })
  await changeElsewhere('editor', 'Other words')
  expect(editor.state().form?.instructions).toBe('My words')
  expect(editor.state().notice).toMatch(/^Instructions changed elsewhere, too\./)
  const { base, conflicts } = editor.state()
  // The form keeps the person's words while the base has moved on to those of the other side, so
  // both versions can be shown for the field in conflict.
  expect(conflicts.map((field) => base?.[field])).toEqual(['Other words'])
  expect(await editor.discard()).toBe(true)
  expect(stored('editor').draft).toBeNull()
})

it('commits over what somebody else has committed only when the person has seen it', async () => {
  const editor = await open('researcher')
  const agent = stored('researcher')
  editor.type({ description: 'Mine' })
  // Stands for a commit made elsewhere. The catalogue is not refreshed here, so it is the update
  // that has to find out.
  Object.assign(agent, { description: 'Theirs', lock_version: 9, draft: null })
  // The first attempt writes nothing and raises the notice; the second, made with the notice in
  // view, goes through.
  expect(await editor.update()).toBe(false)
  expect(agent.description).toBe('Theirs')
  expect(editor.state().notice).toMatch(/^Description changed elsewhere, too\./)
  expect(await editor.update()).toBe(true)
  expect(agent.description).toBe('Mine')
})

it('keeps what was typed when the form is closed or its draft goes away', async () => {
  const first = await open('editor')
  first.type({ description: 'Half a sentence' })
  first.close()
  // A second form with nothing typed, open while all drafts are discarded.
  const untouched = await open('translator')
  const again = await open('editor')
  await expect.poll(() => again.state().form?.description).toBe('Half a sentence')

  await catalogue.discardAll()
  expect(untouched.state().isOver).toBe(false)
  // The draft has gone, but the form stays open because it holds text that exists nowhere else.
  expect(again.state()).toMatchObject({ isGone: true, isOver: false })
  expect(await again.update()).toBe(true)
  expect(stored('editor')).toMatchObject({ description: 'Half a sentence', draft: null })
  // After the commit, a new form shows the committed text without a notice, so the text kept
  // earlier causes no conflict.
  const later = await open('editor')
  expect(later.state()).toMatchObject({ form: { description: 'Half a sentence' }, notice: '' })
  await later.discard()
})

it('takes over what was typed before an update has brought a capability', async () => {
  const before = await open('editor')
  const { base } = before.state()
  before.close()
  // Takes one capability out of both the base and the form, as they would have been kept before it
  // existed.
  const { analysis: _, ...capabilities } = base?.capabilities ?? {}
  const earlier = { ...base, capabilities }
  const form = { ...earlier, description: 'Half a sentence' }
  keptValuesOf(connection, 'agent', anything).keep('editor', { base: earlier, form })
  const editor = await open('editor')
  // The missing capability is filled in from the present base, and the typed description survives.
  await expect.poll(() => editor.state().form).toEqual({ ...base, description: 'Half a sentence' })
  await editor.discard()
})

it('leaves no draft behind of an agent that was only looked at', async () => {
  const editor = await open('editor')
  // Looking at an agent does create a draft, which is what closing the untouched form has to undo.
  expect(stored('editor').draft).not.toBeNull()
  editor.close()
  await expect.poll(() => stored('editor').draft).toBeNull()
})

it('closes an untouched form whose draft was committed elsewhere', async () => {
  const editor = await open('editor')
  stored('editor').draft = null
  catalogue.refreshSoon()
  await expect.poll(() => editor.state().isOver).toBe(true)
})

it('never commits a right that the form shows as switched off', async () => {
  const agent = stored('market-scout')
  // Creates the draft that is altered below, before any editor is there to react to it.
  await catalogue.openDraft('market-scout')
  const { draft } = agent
  if (!draft) throw new Error('There is no draft.')
  // The deployment does not offer it any more.
  draft.capabilities = { ...draft.capabilities, web_search: false, external_image_search: true }
  draft.validation_status = 'valid'
  draft.draft_version += 1
  catalogue.refreshSoon()
  const read = () => catalogue.find('market-scout')?.draft?.capabilities
  // If the form opened before the page knew of this right, it would show it as off anyway and the
  // test would prove nothing.
  await expect.poll(read).toMatchObject({ external_image_search: true })
  const editor = await open('market-scout')
  expect(editor.state().form?.capabilities.external_image_search).toBe(false)
  // Nothing was typed, yet the commit has to follow the form and not the draft, which still holds
  // the right.
  expect(await editor.update()).toBe(true)
  expect(agent.capabilities.external_image_search).toBe(false)
})
