/*
 * Runs sign-ins that are finished in the browser and publishes which applications have one under
 * way. begin starts a visit, marks the application, and on success hands the answer to
 * onAuthorized before it posts a notice. The visits object decides what is under way; the store is
 * a copy of that for the interface, brought up to date by mark at the start and the end of each
 * attempt.
 */
import { createStore } from 'zustand/vanilla'
import type { ReadableStore } from '@renderer/kit/lib/readableStore'
import { createBrowserVisits, wordVisitFailure } from '@renderer/services/saving/browserVisits'
import {
  type AppBlueprintClient,
  appName,
} from '@renderer/services/loomwell/integrations/appBlueprints'
import type { AppBlueprint } from '@renderer/services/loomwell/integrations/integrationRecords'
import type { Notices } from '@renderer/services/saving/notices'

/** Signs the deployment in to applications, which people finish in their browser. */
export interface Authorizations {
  /** The applications that somebody is authorizing. */
  readonly store: ReadableStore<{ ids: ReadonlySet<string> }>
  /** May be called again at any time: nobody sees whether the page in the browser has been closed. */
  begin(app: AppBlueprint): Promise<void>
}

interface AuthorizationsContext {
  client: Pick<AppBlueprintClient, 'startWorkspaceAppOAuthConnect'>
  notices: Notices
  onAuthorized(app: AppBlueprint): void
}

export function createAuthorizations(context: AuthorizationsContext): Authorizations {
  const { client, notices, onAuthorized } = context
  const visits = createBrowserVisits()
  const store = createStore<{ ids: ReadonlySet<string> }>()(() => ({ ids: new Set() }))

  // Takes the id out and puts it back if a visit is still under way: from {1, 2}, an ended visit
  // to 1 leaves {2}. A new Set each time lets subscribers see the change.
  function mark({ id }: AppBlueprint) {
    const others = [...store.getState().ids].filter((each) => each !== id)
    store.setState({ ids: new Set(visits.isUnderWay(id) ? [...others, id] : others) })
  }

  return {
    store,
    async begin(app) {
      const name = `"${app.label}"`
      notices.tell(null)
      const visit = visits.run(app.id, () => client.startWorkspaceAppOAuthConnect(appName(app)))
      // Must follow run, because mark asks visits whether this id is under way.
      mark(app)
      try {
        const authorized = await visit
        // A visit that a newer one has replaced ends without an application, and the newer one
        // does the telling.
        if (!authorized) return
        onAuthorized(authorized)
        notices.tell({ kind: 'success', message: `${name} is now authorized via OAuth.` })
      } catch (failure) {
        const message = `Couldn't start authorizing ${name}: ${wordVisitFailure(failure)}`
        notices.tell({ kind: 'error', message })
      } finally {
        // Asks again instead of just removing the id, as a second attempt may still be running
        // when the first one ends.
        mark(app)
      }
    },
  }
}
