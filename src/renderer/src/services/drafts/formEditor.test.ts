/*
 * Checks what a form shows when it is opened again after its record has changed elsewhere. Without
 * a typed secret, both people's changes are merged; with one, the form stays as it was left. The
 * tests share one connection and its drafts, so they use different record ids.
 */
import { having, text } from '@shared/json/checks'
import { testSession } from '@shared/testing/testSession'
import { expect, it } from 'vitest'
import { createPageDraftKeeper } from './draftKeeper'
import { createFormEditor } from './formEditor'

const connection = {
  session: testSession('https://a.example/v1'),
  drafts: createPageDraftKeeper(),
}
/**
 * Each editor has its own memory but shares the kept drafts, so a second one stands for the page
 * after a restart.
 */
const openEditor = () =>
  createFormEditor<{ id: string; name: string; url: string }, Record<string, string>>(connection, {
    kind: 'app',
    isForm: having({ name: text, url: text, key: text }),
    // The key starts empty even for an existing record, so any content in it was typed by the
    // person.
    formOf: (record) => ({ name: record?.name ?? '', url: record?.url ?? '', key: '' }),
    withoutSecrets: (form) => ({ ...form, key: '' }),
  })

it('takes over what a colleague has changed since somebody left the form', async () => {
  const record = { id: 'wiki', name: 'Wiki', url: 'https://old.example' }
  const first = openEditor()
  await first.open(record)
  first.change({ name: 'Our wiki' })

  const moved = { ...record, url: 'https://new.example' }
  const expected = { name: 'Our wiki', url: 'https://new.example', key: '' }
  // The typed name differs from the form's former state, and the address differs only in the new
  // record, so each side contributes one member.
  await first.open(moved)
  expect(first.store.getState().edited?.form).toEqual(expected)
  const afterRestart = openEditor()
  await afterRestart.open(moved)
  expect(afterRestart.store.getState().edited?.form).toEqual(expected)
})

it('leaves a typed secret with the address that it was typed for, and off the disk', async () => {
  const record = { id: 'shop', name: 'Shop', url: 'https://old.example' }
  const editor = openEditor()
  await editor.open(record)
  editor.change({ key: 'tok-7781' })
  // Merging here would pair the typed key with the new address; the whole form is kept instead,
  // old address included.
  await editor.open({ ...record, url: 'https://new.example' })
  expect(editor.store.getState().edited?.form).toMatchObject({
    url: 'https://old.example',
    key: 'tok-7781',
  })
  const { instanceId, apiBase, userId } = connection.session
  const kept = await connection.drafts.read({ instanceId: instanceId ?? apiBase, userId })
  // Searches everything kept for this person, so the secret would be found under whichever key or
  // member it lay.
  expect(JSON.stringify(kept)).not.toContain('tok-7781')
})
