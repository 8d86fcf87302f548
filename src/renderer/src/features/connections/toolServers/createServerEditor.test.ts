/*
 * Follows a new server's form through two editors that share one draft keeper, as if the program
 * had been restarted in between. The draft must survive with its header keys but without their
 * values, and be gone after the end.
 */
import { expect, it } from 'vitest'
import { createPageDraftKeeper } from '@renderer/services/drafts/draftKeeper'
import { createServerEditor } from './createServerEditor'
import { emptyRow } from './serverForm'

const owner = { instanceId: 'northlight', userId: 'maria' }
/**
 * A signal made from an empty list never aborts, so the session lasts for the whole test.
 */
const session = { ...owner, apiBase: '', accessToken: () => '', signal: AbortSignal.any([]) }

it('keeps a begun form without the values of its headers, until it is cancelled', async () => {
  const drafts = createPageDraftKeeper()
  const kept = async () => Object.values(await drafts.read(owner))
  const first = createServerEditor({ session, drafts })
  await first.open(null)
  first.change({ label: 'Stock', headers: [{ ...emptyRow(), key: 'X-Key', value: 'secret' }] })
  expect(await kept()).toHaveLength(1)
  expect(await kept()).not.toContainEqual(expect.stringContaining('secret'))

  // The program has ended meanwhile.
  const second = createServerEditor({ session, drafts })
  // Opening with null again asks for a new server, and finds the draft that the first editor left.
  await second.open(null)
  const form = second.store.getState().edited?.form
  expect(form).toMatchObject({ label: 'Stock', headers: [{ key: 'X-Key', value: '' }] })
  second.end()
  expect(await kept()).toEqual([])
})
