/*
 * Runs one administrator's access administration against a test world without drawing it. The
 * access controller supplies the profile, and each new revision of it makes the page resource read
 * the chosen Role and Space again. A read that fails because the revision has moved on sends the
 * controller to refresh, which brings the next profile and so the next read. Both subscriptions
 * and the reads share `profile` and `choice` in the closure of `openWindow`, so a window holds its
 * own state, and only `kept` is handed in from outside.
 */
import { WebSocket } from 'ws'
import { createAccessProfileController } from '@renderer/features/access/createAccessProfileController'
import { memoryStorage } from '@renderer/kit/testing/memoryStorage'
import { createToastStore } from '@renderer/kit/toasts/toastStore'
import { createAccessApi } from '@renderer/services/loomwell/access/accessApi'
import type { AccessProfile } from '@renderer/services/loomwell/access/accessRecords'
import { createWorkspaceEvents } from '@renderer/services/loomwell/workspaceEvents'
import { createResource } from '@renderer/services/reading/useResource'
import { testConnection } from '@renderer/services/session/testing/signIn'
import { socketsOf } from '@renderer/services/sockets/socket'
import { createAccessChanges } from '../createAccessChanges'
import { AccessRevisionChangedError, loadCompleteRole } from '../review/completeRole'
import type { AccessWorld } from './accessWorld'

export type AdministrationWindow = ReturnType<typeof openWindow>
export type Shown = Awaited<ReturnType<typeof readPage>>

/** Which Role and which Space are open, as numbers that choose from the lists. */
interface Choice {
  role: number
  space: number
}

/** The administration in a window, without what it draws. `kept` outlasts a reload. */
export function openWindow(world: AccessWorld, index: number, kept: Map<string, string>) {
  const { clock } = world
  // The callback names `access`, which is assigned further down, so it must not run before the
  // controller exists.
  const { session, end } = world.way.signIn(world.administrators[index]?.id, () =>
    access.tokenRenewed(),
  )
  const connection = testConnection(session, { clock, events: createWorkspaceEvents() })
  const platform = { clock, openSocket: socketsOf(WebSocket) }
  const access = createAccessProfileController(connection, platform)
  const changes = createAccessChanges(connection, {
    toasts: createToastStore(clock),
    // Once the session is aborted this throws, so a late step of a closed page cannot write into
    // `kept`, which the window opened after a reload uses too.
    storage() {
      if (session.signal.aborted) throw new Error('This page was closed.')
      return memoryStorage(kept)
    },
  })
  // Changed in place by `choose`, because `load` reads this same object whenever a read begins.
  const choice: Choice = { role: 1, space: 0 }
  let profile: AccessProfile | null = null
  const page = createResource(connection, { load: () => readPage(connection, profile, choice) })
  page.store.subscribe(({ error }) => {
    if (error instanceof AccessRevisionChangedError) access.refresh()
  })
  access.store.subscribe((state) => {
    // A state that is not active leaves the last profile standing. The first active one passes,
    // because the revision of a null profile is undefined.
    if (state.kind !== 'active' || state.profile.revision === profile?.revision) return
    profile = state.profile
    void page.refresh()
  })
  const stops = [access.start(), page.start()]
  // Null means that nobody attends; `comeBack` attends only then, so calling it twice does not
  // attend twice.
  let leave: (() => void) | null = changes.attend(access.refresh)

  return {
    changes,
    isOpen: () => leave !== null,
    profile: () => profile,
    /** Null while it is not known how things stand. */
    shown() {
      const { data } = page.store.getState()
      // Data read under an earlier revision is held back until a read under the present one has
      // arrived.
      return data && data.profile.revision === profile?.revision ? data : null
    },
    choose(next: Choice) {
      Object.assign(choice, next)
      void page.refresh()
    },
    leave() {
      leave?.()
      leave = null
    },
    comeBack: () => void (leave ??= changes.attend(access.refresh)),
    /** As a page ends: nothing of it runs on. */
    close() {
      end()
      for (const stop of stops) stop()
    },
  }
}

async function readPage(
  { transport }: ReturnType<typeof testConnection>,
  profile: AccessProfile | null,
  choice: Choice,
) {
  // Reads begun before the first profile fail here; the arrival of that profile starts another.
  if (!profile) throw new Error('Nobody knows yet what this person may do.')
  const api = createAccessApi(transport)
  const [roles, spaces, own] = await Promise.all([
    api.listRoles(),
    api.listSpaces(),
    api.getOwnAccess(),
  ])
  // The remainder keeps any choice within the list: choice 7 among 3 Roles takes index 1. An empty
  // list gives NaN as the index, hence undefined, and the check below throws.
  const summary = roles.items[choice.role % roles.items.length]
  const space = spaces.items[choice.space % spaces.items.length]
  if (!summary || !space) throw new Error('There is nothing to choose from.')
  const [role, members, assignments] = await Promise.all([
    loadCompleteRole(api, summary.id, profile.revision),
    api.listRoleMembers(summary.id),
    api.listSpaceAssignments(space.id),
  ])
  return { profile, own, role, space, members: members.items, assignments: assignments.items }
}
