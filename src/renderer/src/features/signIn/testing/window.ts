/*
 * Runs a real session controller outside the browser, so that a test can drive a sign-in through
 * `auth` and read the result from `state()`. What the controller tells its host is mocked or
 * recorded, sockets come from `ws`, and stored values live in a map. The controller is already
 * started when the window is handed out, so the caller has to call `close` in the end. Two windows
 * act as pages of one browser when they get the same `localValues`; they share time only if they
 * are also given the same clock.
 */
import { vi } from 'vitest'
import { WebSocket } from 'ws'
import { createSerialQueue } from '@shared/async/queue'
import type { Session } from '@shared/session'
import { createTestClock, type TestClock } from '@shared/testing/testClock'
import { createStoredValues, type StoredValues } from '@renderer/kit/lib/storedValues'
import {
  createWorkspaceEvents,
  type WorkspaceEvents,
} from '@renderer/services/loomwell/workspaceEvents'
import { socketsOf } from '@renderer/services/sockets/socket'
import { createBrandings } from '@renderer/services/session/branding'
import {
  createInstanceRoster,
  type InstanceRoster,
} from '@renderer/services/session/instanceRoster'
import type { AuthBridge } from '../authContext'
import type { AuthSessionOptions } from '../authSessionTypes'
import { derivedValues, type AuthState } from '../authState'
import { createAuthSessionController, type AuthSession } from '../createAuthSessionController'
import type { OpenPopup } from '../providerSignIn'

/** A window with its session controller running. */
export interface TestWindow {
  auth: AuthSession
  state(): AuthState & ReturnType<typeof derivedValues>
  /** Waits until the window shows what is wanted. */
  until(isSo: (state: AuthState) => boolean): Promise<void>
  clock: TestClock
  roster: InstanceRoster
  events: WorkspaceEvents
  host: AuthSessionOptions
  /** Everybody who was signed in, null for nobody, in order. */
  sessions: (Session | null)[]
  notices: string[]
  close(): void
}

/** The browser's storage, for as long as a test wants, shared by all pages that get it. */
export function memoryValues(): StoredValues {
  const values = new Map<string, string>()
  const pages = new EventTarget()
  const storage: Storage = {
    getItem: (key) => values.get(key) ?? null,
    setItem: (key, value) => void values.set(key, value),
    removeItem(key) {
      values.delete(key)
      // Only a removal sends a storage event here; `setItem` and `clear` change the map silently.
      // The event goes to the one target that all users of these values share, so the page that
      // removed the key can hear it too.
      pages.dispatchEvent(Object.assign(new Event('storage'), { key, newValue: null }))
    },
    clear: () => values.clear(),
    key: (index) => [...values.keys()][index] ?? null,
    get length() {
      return values.size
    },
  }
  const queue = createSerialQueue()
  // The lock's name is dropped, so work under different keys goes through this one queue as well.
  return createStoredValues(() => storage, pages, { request: (_, run) => queue(run) })
}

export const submit = { preventDefault: () => undefined }

export function openTestWindow({
  bridge,
  localValues = memoryValues(),
  sessionValues = memoryValues(),
  openPopup = () => null,
  locationSearch = '',
  clock = createTestClock(),
}: {
  bridge?: AuthBridge
  localValues?: StoredValues
  sessionValues?: StoredValues
  openPopup?: OpenPopup
  locationSearch?: string
  clock?: TestClock
}): TestWindow {
  const webCommands = () => Promise.reject(new Error('Signing in needs no named commands.'))
  const transport = { bridge, clock, webCommands }
  const roster = createInstanceRoster(bridge)
  const events = createWorkspaceEvents()
  const sessions: (Session | null)[] = []
  const notices: string[] = []
  const host: AuthSessionOptions = {
    navigate: vi.fn(),
    locationSearch,
    setBusy: vi.fn(),
    setAppError: vi.fn(),
    onSessionChange: (session) => sessions.push(session),
    onBaseUrlEditing: vi.fn(),
  }
  const auth = createAuthSessionController({
    platform: {
      ...transport,
      roster,
      events,
      openSocket: socketsOf(WebSocket),
      brandings: createBrandings(transport),
    },
    options: host,
    localValues,
    sessionValues,
    openPopup,
    notify: (message) => notices.push(message),
    log: () => undefined,
  })
  // What `start` returns ends the controller again, and becomes the window's `close`.
  const close = auth.start()
  return {
    auth,
    // Computed afresh on each call, so a test can keep an earlier result and compare it with a
    // later one.
    state: () => ({ ...auth.store.getState(), ...derivedValues(auth.store.getState()) }),
    async until(isSo) {
      // Looks again every 5 ms of real time. It does not move the test clock, so a wait for
      // something timed needs the test to advance that. The check gets the bare store state,
      // without the derived values.
      await vi.waitUntil(() => isSo(auth.store.getState()), { interval: 5 })
    },
    clock,
    roster,
    events,
    host,
    sessions,
    notices,
    close,
  }
}
