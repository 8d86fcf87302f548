/*
 * Holds the one binding of a window and turns each change of it into what the window shows. A
 * change passes through rebind, which drops what is over, and screenOf, which picks the screen;
 * show then hands the result to the shown deployment, the session and the store. Roster news takes
 * the same path as a person's choices, so the two cannot disagree about the screen. The time limit
 * for a session is kept here too, and its end is just another change.
 */
import type { PublicInstance } from '@shared/bridge'
import { onceSeen } from '@renderer/kit/lib/firstScreen'
import { orSameAsBefore } from '@renderer/kit/lib/sameContent'
import type { AuthBridge, AuthContext } from '../authContext'
import type { CurrentSession } from './currentSession'
import {
  activeInstance,
  initialBinding,
  rebind,
  screenOf,
  type Binding,
  type RosterScreen,
} from './rosterBinding'
import type { ShownDeployments } from './shownDeployment'

/**
 * Counted from the moment a session is first awaited: after 7999 ms the check still shows, at 8000
 * the detour becomes unreachable.
 */
const SESSION_CHECK_TIMEOUT_MS = 8000

/** Shows what the roster and the person's choices come to, whenever one of them changes. */
export interface RosterRunner {
  binding(): Binding
  change(change: Partial<Binding>): void
  start(): () => void
}

export const originOf = ({ baseUrl }: Pick<PublicInstance, 'baseUrl'>): string =>
  new URL(baseUrl).origin

export function createRosterRunner(
  { store, platform, lastDeployment }: AuthContext,
  bridge: AuthBridge,
  shown: ShownDeployments,
  session: CurrentSession,
): RosterRunner {
  const { roster, clock } = platform
  let binding = initialBinding
  let awaited: string | null = null
  let cancelCheck = () => {}
  // A window that does not know had better change nothing.
  const isMainWindow = new Promise<void>(onceSeen)
    .then(() => bridge.window.isDocumentWindow())
    .then(
      (isAuxiliary) => !isAuxiliary,
      () => false,
    )

  function change(part: Partial<Binding>) {
    binding = rebind(binding, part)
    show(screenOf(binding))
  }

  function show({ step, instance, signedIn, ...screen }: RosterScreen) {
    awaitSession(screen.awaited)
    // While an address is being tried, connect has selected its deployment itself; clearing here
    // would abort those requests.
    if (instance) shown.select(originOf(instance), instance.id, signedIn !== null)
    else if (binding.detour?.kind !== 'connecting') shown.clear()
    session.show(instance && signedIn && { ...signedIn, apiBase: instance.baseUrl })
    store.setState(({ otherDeployments, loomwellUrlInput }) => ({
      ...rosterValues(binding, otherDeployments),
      authScreenStep: step,
      authReady: step !== 'checking_session',
      loomwellUrlInput: instance ? originOf(instance) : loomwellUrlInput,
    }))
    void rememberDeployment()
  }

  /** Only the main window says where the next start begins. */
  async function rememberDeployment() {
    if (!(await isMainWindow)) return
    // Read after the wait, so that the latest binding counts and not the one that was shown when
    // the call began.
    const active = activeInstance(binding.roster)
    lastDeployment.remember(active && originOf(active))
  }

  function awaitSession(instanceId: string | null) {
    // The same deployment keeps its running limit; otherwise every roster update would push the
    // end further away.
    if (instanceId === awaited) return
    awaited = instanceId
    cancelCheck()
    if (instanceId === null) return
    cancelCheck = clock.after(SESSION_CHECK_TIMEOUT_MS, () =>
      change({ detour: { kind: 'unreachable', instanceId } }),
    )
  }

  return {
    binding: () => binding,
    change,
    start() {
      const follow = () => {
        const { isKnown, badgeMap: _badges, ...publicRoster } = roster.store.getState()
        // Until the roster is known, an empty one would show the address form to somebody who has
        // deployments.
        if (isKnown) change({ roster: publicRoster })
      }
      // Subscribed before the roster starts, so that no update is missed; the call after it takes
      // in what was there already.
      const unsubscribe = roster.store.subscribe(follow)
      const stopRoster = roster.start()
      follow()
      return () => {
        unsubscribe()
        stopRoster()
        awaitSession(null)
      }
    },
  }
}

function rosterValues({ roster, adding }: Binding, before: readonly PublicInstance[]) {
  const active = activeInstance(roster)
  // Signed-out entries are not offered as others, so they cannot make canCancelAddDeployment true
  // either.
  const others = roster.instances.filter(({ id, signedIn }) => id !== roster.activeId && signedIn)
  return {
    activeInstanceId: roster.activeId,
    otherDeployments: orSameAsBefore(others, before),
    isAddingDeployment: adding !== null,
    isKeychainLocked: roster.isKeychainLocked === true,
    canCancelAddDeployment: active !== null && !active.signedIn && others.length > 0,
  }
}
