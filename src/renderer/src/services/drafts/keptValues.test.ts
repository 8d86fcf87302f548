/*
 * Checks who may read and replace a kept value while its window is open, and after it has gone.
 * The stubbed lock query names the open windows and looks at `open` anew on each call, so emptying
 * that list closes the other window.
 */
import { text } from '@shared/json/checks'
import { afterEach, expect, it, vi } from 'vitest'
import { createPageDraftKeeper } from './draftKeeper'
import { keptValuesOf } from './keptValues'

afterEach(() => vi.unstubAllGlobals())

it('leaves to another window what that one has kept, and takes it over once the window is gone', async () => {
  let open = ['other']
  const query = async () => ({ held: open.map((name) => ({ name })) })
  vi.stubGlobal('navigator', { locks: { request: async () => {}, query } })
  const owner = { instanceId: 'northlight', userId: 'maria' }
  const session = { ...owner, apiBase: '', accessToken: () => '', signal: AbortSignal.any([]) }
  const drafts = createPageDraftKeeper()
  await drafts.write({ ...owner, chat: 'email:a:other', text: '"Theirs"' })
  const kept = async () => Object.values(await drafts.read(owner))

  const emails = keptValuesOf({ session, drafts }, 'email', text)
  expect(await emails.read('a')).toEqual([])
  emails.keep('a', 'Mine')
  expect(await emails.read('a')).toEqual(['Mine'])
  emails.keep('a', null)
  // Removing this window's value leaves the other's, which `read` did not return.
  expect(await kept()).toEqual(['"Theirs"'])

  expect(await emails.readLeft()).toEqual([])
  open = []
  expect(await emails.readLeft()).toEqual(['Theirs'])
  // Nothing was read for this id since the last `keep`, so "Theirs" stays. The `read` below
  // returns both, which lets the next `keep` replace both with "Both".
  emails.keep('a', 'Mine')
  expect(await emails.read('a')).toEqual(['Theirs', 'Mine'])
  emails.keep('a', 'Both')
  expect(await kept()).toEqual(['"Both"'])
})
