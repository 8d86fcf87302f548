/*
 * Checks two overlapping sign-ins for one application, where the first fails after people have
 * left and the second succeeds.
 */
import { expect, it } from 'vitest'
import type { AppBlueprint } from '@renderer/services/loomwell/integrations/integrationRecords'
import { createNotices } from '@renderer/services/saving/notices'
import { createAuthorizations } from './createAuthorizations'

it('tells people who have left the applications how their sign-in ended, and lets them begin anew', async () => {
  // Holds the two ends of each started visit in the order of the begin calls, so the test decides
  // when and how each one finishes.
  const visits: { resolve(app: AppBlueprint): void; reject(failure: Error): void }[] = []
  const toasts: string[] = []
  // push returns the new length, which serves as a distinct id for each toast.
  const toast = (message: string) => String(toasts.push(message))
  const notices = createNotices(
    { signal: new AbortController().signal },
    { success: toast, error: toast },
  )
  // Attending stands for having the section open; calling leave ends it, and later notices come as
  // toasts.
  const leave = notices.attend()
  const authorized: AppBlueprint[] = []
  const authorizations = createAuthorizations({
    client: {
      startWorkspaceAppOAuthConnect: () =>
        new Promise((resolve, reject) => visits.push({ resolve, reject })),
    },
    notices,
    onAuthorized: (app) => authorized.push(app),
  })
  const app = { id: '1', label: 'Replicate' }
  const isAuthorizing = () => authorizations.store.getState().ids.has('1')

  const first = authorizations.begin(app)
  const second = authorizations.begin(app)
  leave()
  // The first visit has been replaced by the second, so its failure stays silent and the
  // application still counts as being authorized.
  visits[0]?.reject(new Error('The page was closed'))
  await first
  expect([isAuthorizing(), toasts]).toEqual([true, []])
  visits[1]?.resolve(app)
  await second
  expect([isAuthorizing(), authorized]).toEqual([false, [app]])
  expect(toasts).toEqual(['"Replicate" is now authorized via OAuth.'])
})
