/*
 * Runs the tab's draft keeper against a browser in memory: one map that all tabs share, and one
 * more for each tab. Calling a tab's loader again stands for a reload, as a new keeper then starts
 * on the same tab storage. The tests follow texts through reloads, log-outs in other tabs, an
 * ended sign-in and a full storage.
 */
import { expect, it } from 'vitest'
import { createTestClock } from '@shared/testing/testClock'
import { createStoredValues } from '@renderer/kit/lib/storedValues'
import { memoryStorage } from '@renderer/kit/testing/memoryStorage'
import type { CurrentUser } from '../session/authRecords'
import { storedSignIn } from '../session/signInRecord'
import { createTabDraftKeeper } from './tabDrafts'

const maria = { instanceId: 'northlight', userId: 'maria' }
const clock = createTestClock()

/** Maria has signed in there. Each tab has room for so many letters. */
function openBrowser(room = Infinity) {
  const shared = new Map<string, string>()
  const browser = createStoredValues(() => memoryStorage(shared))
  const tokens = { access_token: 'a', refresh_token: 'r', expires_in: 3600, token_type: 'bearer' }
  const user = { id: maria.userId, email: 'maria@northlight.example' } as CurrentUser
  const record = storedSignIn(browser)
  const signIn = () => record.write({ origin: 'northlight', tokens, user, issuedAt: null })
  signIn()
  /** Returns a function that loads its page, for the first time or again. */
  function openTab() {
    const kept = new Map<string, string>()
    const storage = Object.assign(memoryStorage(kept), {
      setItem(key: string, value: string) {
        // Counts the values but not the keys, and the old value of a key along with its new one,
        // so replacing a long value needs room for both.
        if ([...kept.values(), value].join('').length > room) throw new Error('There is no room.')
        kept.set(key, value)
      },
    })
    const tab = createStoredValues(() => storage)
    return () => createTabDraftKeeper({ tab, browser, clock })
  }
  return { openTab, signIn, endSignIn: record.clear }
}

it('brings back what was written, unless somebody has logged out since, even unheard', async () => {
  const { openTab } = openBrowser()
  const load = openTab()
  await load().write({ ...maria, chat: 'new', text: 'Ask Ines' })
  // Gives the text time to reach the tab's storage, where the next keeper looks for it.
  await clock.advance(50)
  const other = openTab()()
  expect(await other.read(maria)).toEqual({})
  expect(await load().read(maria)).toEqual({ new: 'Ask Ines' })
  // Removes the browser's stay. The first tab still holds its copy of it, and finds the difference
  // at its next read.
  other.forget?.()
  expect(await load().read(maria)).toEqual({})
})

it('keeps the last words when the deployment ends the sign-in, for whoever signs in again', async () => {
  const { openTab, signIn, endSignIn } = openBrowser()
  const load = openTab()
  const drafts = load()
  await drafts.write({ ...maria, chat: 'new', text: 'Ask' })
  // Clears only the sign-in record. The stay remains, so this does not count as a log-out, and the
  // page goes on taking texts of the person it already knows.
  endSignIn()
  await drafts.write({ ...maria, chat: 'new', text: 'Ask Ines' })
  await clock.advance(50)
  signIn()
  expect(await load().read(maria)).toEqual({ new: 'Ask Ines' })
})

it('leaves on screen what is there when its person has logged out and in again in another tab, unheard', async () => {
  const { openTab } = openBrowser()
  const drafts = openTab()()
  await drafts.write({ ...maria, chat: 'new', text: 'Ask' })
  // The stay is gone but the sign-in record is still there, as if the same person had come back.
  // The open page therefore keeps its texts and begins a new stay.
  openTab()().forget?.()
  await drafts.write({ ...maria, chat: 'new', text: 'Ask Ines', before: 'Ask' })
  expect(await drafts.read(maria)).toEqual({ new: 'Ask Ines' })
})

it('keeps the short texts while the browser has no room for all', async () => {
  const load = openBrowser(500).openTab()
  const drafts = load()
  await drafts.write({ ...maria, chat: 'new', text: 'Ask' })
  // 1000 letters can't fit into 500, so this text lives in the page alone while the short one is
  // still stored.
  await drafts.write({ ...maria, chat: 'document', text: 'word '.repeat(200) })
  await drafts.write({ ...maria, chat: 'new', text: 'Ask Ines' })
  await clock.advance(50)
  expect(Object.keys(await drafts.read(maria))).toContain('document')
  expect(await load().read(maria)).toEqual({ new: 'Ask Ines' })
})
