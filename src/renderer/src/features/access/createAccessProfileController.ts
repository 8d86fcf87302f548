import { createStore } from 'zustand/vanilla'
import type { ReadableStore } from '@renderer/kit/lib/readableStore'
import { subscribeToAccessChanges } from '@renderer/services/loomwell/access/changes'
import { createAccessApi } from '@renderer/services/loomwell/access/accessApi'
import type { AccessProfile } from '@renderer/services/loomwell/access/accessRecords'
import { isFinalFailure } from '@renderer/services/reading/readUntilAnswered'
import { isNotOffered } from '@renderer/services/loomwell/transport'
import type { SocketPlatform } from '@renderer/services/sockets/socket'
import type { Connection } from '@renderer/services/session/connection'
import { createResource, type ResourceState } from '@renderer/services/reading/useResource'

export type AccessProfileState =
  | { kind: 'loading' }
  /** Access management decides what the person may do. */
  | { kind: 'active'; profile: AccessProfile }
  /** The deployment has it, but the person's role still decides. */
  | { kind: 'dormant'; profile: AccessProfile }
  /** A deployment without access management, where the person's role decides. */
  | { kind: 'legacy' }
  | { kind: 'unavailable'; error: unknown }

export const LOADING: AccessProfileState = { kind: 'loading' }

/** What the signed-in person may do on the deployment, for as long as the session lasts. */
export interface AccessProfileController {
  readonly store: ReadableStore<AccessProfileState>
  /** Reads the profile anew; what it said before no longer counts. */
  refresh(): void
  /** Asks again unless the profile is active: only then does it hear of changes by itself. */
  tokenRenewed(): void
  /** Reads the profile, and again after every change, until the returned function is called. */
  start(): () => void
}

export function createAccessProfileController(
  { session, transport, events }: Connection,
  platform: SocketPlatform,
): AccessProfileController {
  const accessApi = createAccessApi(transport)
  const store = createStore<AccessProfileState>()(() => LOADING)
  let reading = beginReading()
  let stopReading = () => {}
  let unsubscribe: (() => void) | null = null

  function beginReading() {
    const { clock } = platform
    const options = { load: accessApi.getProfile, isFixed: true }
    const profile = createResource({ clock, session }, options)
    profile.store.subscribe((now, before) => {
      if (now.data !== before.data || now.error !== before.error) show(now)
    })
    return profile
  }

  function show({ data, error }: ResourceState<AccessProfile>) {
    // What is known stays until the deployment says something else.
    if (error && (!data || isFinalFailure(error))) store.setState(stateFromFailure(error), true)
    else if (data) {
      const state = stateFromProfile(data)
      events.accessChanges.note(session, data.revision)
      store.setState(state, true)
      if (state.kind === 'active') unsubscribe ??= subscribe(data)
    }
  }

  function refresh() {
    stopReading()
    store.setState(LOADING, true)
    reading = beginReading()
    stopReading = reading.start()
  }

  const subscribe = ({ revision }: AccessProfile) =>
    subscribeToAccessChanges(
      {
        revision,
        onChanged(newRevision) {
          events.accessChanges.note(session, newRevision)
          refresh()
        },
        // Something may have changed between the first answer and the subscription.
        onReady: () => void reading.refresh(),
      },
      { ...platform, session },
    )

  return {
    store,
    refresh,
    tokenRenewed() {
      const { kind } = store.getState()
      if (kind !== 'active' && kind !== 'loading') void reading.refresh()
    },
    start() {
      refresh()
      return () => {
        stopReading()
        unsubscribe?.()
        unsubscribe = null
      }
    },
  }
}

const stateFromProfile = (profile: AccessProfile): AccessProfileState => ({
  kind: profile.phase === 'active' ? 'active' : 'dormant',
  profile,
})

const stateFromFailure = (error: unknown): AccessProfileState =>
  isNotOffered(error) ? { kind: 'legacy' } : { kind: 'unavailable', error }
