/*
 * Plays the main process for tests of the window: a list of entries in memory, one of them active,
 * behind the same bridge that the window uses. Commands about stored sign-ins are answered here,
 * others are sent to the active entry's deployment. Changes reach the window as a whole roster
 * through `push`, so code that alters an entry directly has to call it before the window can know.
 * Access tokens come from `openSession`, which trades the refresh token for a session.
 */
import { LW_ERROR_MARKER, type EventFrame, type PublicRoster } from '@shared/bridge'
import { textOf, type JsonRecord } from '@shared/json/records'
import { apiBaseUrl } from '@shared/loomwellProtocol'
import { commandCalls, type CallName } from '@shared/loomwellProtocol/commands'
import { systemClock } from '@shared/time/clock'
import { createEventBus } from '@renderer/kit/lib/eventBus'
import { createAuthClient } from '@renderer/services/loomwell/auth'
import { fetchLoomwellHealth } from '@renderer/services/loomwell/health'
import { requestCommand } from '@renderer/services/loomwell/requestCommand'
import { createLoomwellTransport, LoomwellHttpError } from '@renderer/services/loomwell/transport'
import type { AuthResponse } from '@renderer/services/session/authRecords'
import type { AuthBridge } from '../authContext'

interface Entry {
  id: string
  baseUrl: string
  displayName: string
  unread?: number
  isUnused?: boolean
  /**
   * Its presence is what counts as signed in. `session` may lag behind it: between storing a token
   * and renewing it there is one without the other.
   */
  refreshToken?: string
  session?: AuthResponse
}

/**
 * Keeps deployments and sessions as the main process does, as far as a window can tell. Its requests
 * really reach the deployments.
 */
export interface TestDesktop {
  readonly bridge: AuthBridge
  readonly entries: Entry[]
  readonly active: Entry | undefined
  hasKeychain: boolean
  /** An entry that somebody signed in to before the program started. */
  addSignedIn(origin: string, email: string, password: string): Promise<Entry>
  /** Renews the sign-in of an entry and tells the window. */
  openSession(entry: Entry): Promise<void>
  /** Somebody signs in with a provider, in one of the tabs that the program has opened for that. */
  finishInBrowser(tab: number, email: string, password: string): Promise<void>
  /** Tells the window how things stand. */
  push(): void
  sendFrame(frame: EventFrame): void
}

const isCallName = (name: string): name is CallName => name in commandCalls

export function createTestDesktop(): TestDesktop {
  const rosters = createEventBus<PublicRoster>('test:rosters')
  const frames = createEventBus<EventFrame>('test:frames')
  const entries: Entry[] = []
  // One resolver for each browser sign-in, in the order they began; `finishInBrowser` addresses
  // them by that index. They are not removed, so the numbers stay valid.
  const tabs: ((session: AuthResponse) => void)[] = []
  let activeId: string | null = null
  // Only ever rises, so an id is not given out again after its entry has been signed out.
  let count = 0

  const find = (id: string | null) => entries.find((entry) => entry.id === id)
  const direct = (apiBase: string, accessToken?: string) =>
    createLoomwellTransport(
      { apiBase, accessToken: () => accessToken ?? '' },
      { clock: systemClock, webCommands: () => Promise.reject() },
    )

  // Leaves refresh token and session out of the listed entries, where the window sees `signedIn`
  // in their stead. An active entry with a refresh token but no session yields `signedIn: true`
  // and an `activeAccessToken` of null.
  const publicRoster = (): PublicRoster => ({
    instances: entries.map(({ refreshToken, session: _session, ...entry }) => ({
      ...entry,
      signedIn: refreshToken !== undefined,
    })),
    activeId,
    activeAccessToken: find(activeId)?.session?.tokens.access_token ?? null,
    activeIdentity: find(activeId)?.session?.user ?? null,
  })

  function addEntry(origin: string): Entry {
    count += 1
    const displayName = new URL(origin).host
    const entry = { id: `instance-${count}`, baseUrl: apiBaseUrl(origin), displayName }
    entries.push(entry)
    // A new entry becomes the active one at once, but the window hears of it only with the next
    // `push`.
    activeId = entry.id
    return entry
  }

  const mainCommands: Record<string, (args: JsonRecord, active: Entry) => unknown> = {
    loomwell_auth_store_refresh_token({ refreshToken }, active) {
      active.refreshToken = String(refreshToken)
      delete active.isUnused
      // The old session belongs to the previous token. The window is first told of a sign-in
      // without an access token, and again when `openSession` has finished.
      delete active.session
      desktop.push()
      void desktop.openSession(active)
      // Thrown only after the token is stored and its renewal has begun, so the window gets the
      // error although the session can still open.
      if (!desktop.hasKeychain) {
        throw new Error('OS keychain encryption is not available on this platform')
      }
    },
    // Stays pending until a test calls `finishInBrowser` with its index, and so can stand for a
    // tab that nobody returns to.
    loomwell_auth_google_desktop_login: () => new Promise((resolve) => tabs.push(resolve)),
    loomwell_auth_clear_refresh_token(_, active) {
      delete active.refreshToken
      delete active.session
      desktop.push()
    },
  }

  /** Makes the request of any other command. */
  function send(command: string, args: JsonRecord, { baseUrl }: Entry) {
    if (command === 'loomwell_health') return fetchLoomwellHealth(direct(baseUrl))
    if (!isCallName(command)) throw new Error(`Unknown backend command: "${command}".`)
    return requestCommand(direct(baseUrl, textOf(args.accessToken)), command, args)
  }

  async function invoke(command: string, args: JsonRecord = {}): Promise<unknown> {
    // Needed even when `instanceId` names another entry: with nothing active, every command fails.
    const active = find(activeId)
    if (!active) throw new Error('No active Instance. Sign in to a Deployment first.')
    const main = mainCommands[command]
    if (main) return main(args, find(textOf(args.instanceId) ?? null) ?? active)
    try {
      return await send(command, args, active)
    } catch (failure) {
      // An answer with an HTTP error is returned as a marked envelope, not thrown. Other failures
      // reject as they are.
      if (!(failure instanceof LoomwellHttpError)) throw failure
      const { code = '', status, message } = failure
      // The code travels separately, so its prefix is cut from the text: `not_found: No such chat`
      // becomes `No such chat`.
      const envelope = { code, status, message: message.replace(`${code}: `, '') }
      return { [LW_ERROR_MARKER]: JSON.stringify(envelope) }
    }
  }

  const desktop: TestDesktop = {
    entries,
    hasKeychain: true,
    get active() {
      return find(activeId)
    },
    async addSignedIn(origin, email, password) {
      // Gets a refresh token but no session, and nothing is pushed: this is how things stand right
      // after a start, before `openSession` runs.
      const entry = addEntry(origin)
      const { tokens } = await createAuthClient(direct(entry.baseUrl)).authLogin(email, password)
      entry.refreshToken = tokens.refresh_token
      return entry
    },
    async openSession(entry) {
      if (!entry.refreshToken) return
      entry.session = await createAuthClient(direct(entry.baseUrl)).authRefresh(entry.refreshToken)
      // The renewal brings a refresh token of its own, and the next renewal has to use that one.
      entry.refreshToken = entry.session.tokens.refresh_token
      desktop.push()
    },
    async finishInBrowser(tab, email, password) {
      const { baseUrl = '' } = find(activeId) ?? {}
      // For an index without a tab the optional call skips its argument too, so no login request
      // is made.
      tabs[tab]?.(await createAuthClient(direct(baseUrl)).authLogin(email, password))
    },
    push: () => rosters.dispatch(publicRoster()),
    sendFrame: frames.dispatch,
    bridge: {
      invoke,
      events: { onFrame: frames.listen },
      window: { isDocumentWindow: async () => false },
      instances: {
        list: async () => publicRoster(),
        onChanged: rosters.listen,
        async add({ baseUrl }) {
          // Compared in the form that `apiBaseUrl` gives, as entries store it. A deployment
          // already listed is made active again and not marked unused.
          const listed = entries.find((entry) => entry.baseUrl === apiBaseUrl(baseUrl))
          const entry = listed ?? Object.assign(addEntry(baseUrl), { isUnused: true })
          activeId = entry.id
          desktop.push()
          return entry
        },
        async switch(id) {
          activeId = id
          desktop.push()
        },
        async signOut(id) {
          entries.splice(
            entries.findIndex((entry) => entry.id === id),
            1,
          )
          // Signing out of the active entry moves on to the last one left, or to null when none
          // is. Signing out of another leaves the active one alone.
          if (activeId === id) activeId = entries.at(-1)?.id ?? null
          desktop.push()
        },
        async retrySession(id) {
          const entry = find(id)
          if (entry) await desktop.openSession(entry)
        },
        getBranding: async () => null,
      },
    },
  }
  return desktop
}
