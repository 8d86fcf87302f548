/*
 * Lets a window act on the roster that the main process keeps. The actions call the bridge or the
 * platform, change the runner's binding, or both, and the runner works out the screen from that
 * binding; none of them writes the step here. connect enlists an address, reads the deployment
 * there and takes a new entry back when that fails. Whatever it or a cancelled addition does to
 * entries goes through one serial queue, so a quick second attempt cannot overtake the clean-up of
 * the first.
 */
import { createSerialQueue } from '@shared/async/queue'
import { untilAborted } from '@shared/async/untilAborted'
import { checkHealth } from '@renderer/services/loomwell/health'
import type { AuthBridge, AuthContext } from '../authContext'
import { formatAuthUiError } from '../authErrors'
import type { CurrentSession } from './currentSession'
import type { Deployments } from './deployments'
import { activeInstance } from './rosterBinding'
import { createRosterRunner, originOf } from './rosterRunner'
import { createRosterSignIn } from './rosterSignIn'
import { onEventFrame } from './sessionStreams'
import type { ShownDeployments } from './shownDeployment'

/** In the program: the main process keeps the deployments and their sessions, the window follows. */
export function createRosterDeployments(
  context: AuthContext,
  bridge: AuthBridge,
  shown: ShownDeployments,
  session: CurrentSession,
): Deployments {
  const { store, platform, host } = context
  const runner = createRosterRunner(context, bridge, shown, session)
  // binding() gives the value of the moment and change() replaces it, so code that runs after an
  // await has to call binding() anew.
  const { binding, change } = runner
  /** Entries are added and taken off one after another, also when the person is faster. */
  const rosterChanges = createSerialQueue()

  const showError = (loomwellUrlError: string) => store.setState({ loomwellUrlError })

  const find = (instanceId: string) =>
    binding().roster.instances.find(({ id }) => id === instanceId)

  /**
   * Returns from an entry to another one. It is taken off the roster only when nobody has signed in to it
   * since it was added: any other may keep drafts.
   */
  async function leave(instanceId: string, returnTo?: string) {
    try {
      if (find(instanceId)?.isUnused) await bridge.instances.signOut(instanceId)
      if (returnTo && find(returnTo)) await bridge.instances.switch(returnTo)
    } catch (failure) {
      // Logged and not passed on: connect still throws its own failure, and cancelAddDeployment
      // still clears its state.
      console.warn('[auth] Unable to return to another deployment.', failure)
    }
  }

  /** Opens the entry of an address, which may be a new one. */
  async function enlist(origin: string, signal: AbortSignal) {
    // The turn in the queue may come after the person has given up; then nothing is added.
    signal.throwIfAborted()
    const former = activeInstance(binding().roster)
    // The signed-out entry on screen already has this address. It is reused, and isOther stays
    // false so that a failed attempt does not take it off.
    if (former && !former.signedIn && originOf(former) === origin) {
      return { id: former.id, former, isOther: false }
    }
    const { id } = await bridge.instances.add({ baseUrl: origin })
    // The signal does not reach the bridge call, so an entry that arrives after an abort is given
    // back here; connect has no undo for it yet.
    if (signal.aborted) await leave(id, former?.id)
    signal.throwIfAborted()
    return { id, former, isOther: id !== former?.id }
  }

  return {
    start() {
      const stopRunner = runner.start()
      const stopFrames = bridge.events.onFrame((frame) => onEventFrame(context, frame))
      return () => {
        stopRunner()
        stopFrames()
      }
    },

    async connect(origin, signal) {
      change({ detour: { kind: 'connecting' } })
      let undo = () => Promise.resolve()
      try {
        const { id, former, isOther } = await rosterChanges(() => enlist(origin, signal))
        // From here on a failure has an entry to take back. Before this, undo does nothing.
        if (isOther) undo = () => leave(id, former?.id)
        const { transport, configRead } = shown.select(origin, id)
        const health = await untilAborted(checkHealth(transport), signal)
        await untilAborted(configRead, signal)
        store.setState({ health })
        // Read only after the waits, during which the adding may have been ended.
        const { adding } = binding()
        // The person corrected the address of a deployment that nobody had signed in to.
        if (isOther && !adding && former?.isUnused) void rosterChanges(() => leave(former.id))
        // An adding under way notes the new id; rebind drops it once that entry has a session or
        // is not the active one.
        change({ detour: null, adding: adding && { ...adding, provisionalId: id } })
      } catch (failure) {
        // Not awaited, so the form comes back without waiting for the bridge.
        void rosterChanges(undo)
        // After an abort the detour stays as it is, since another may have been chosen by then.
        if (!signal.aborted) change({ detour: { kind: 'form' } })
        throw failure
      }
    },

    editAddress: () => change({ detour: { kind: 'form' } }),

    stopWaiting() {
      const { activeId } = binding().roster
      if (activeId) change({ detour: { kind: 'recovery', instanceId: activeId } })
    },

    ...createRosterSignIn(context, bridge, runner),

    async renewSignIn() {
      const { activeId } = binding().roster
      if (!activeId) return
      await bridge.instances.retrySession(activeId).catch((failure: unknown) => {
        console.warn('[auth] Unable to renew the sign-in.', failure)
      })
    },

    async retrySavedSession() {
      const { activeId: instanceId } = binding().roster
      if (!instanceId) return
      showError('')
      // Without a detour the screen awaits a session again, which starts a new time limit if the
      // last one has run out.
      change({ detour: null })
      try {
        await bridge.instances.retrySession(instanceId)
      } catch (failure) {
        // A failure that comes after the time limit, another choice or a switch no longer concerns
        // the screen, and is dropped.
        const isWaiting = !binding().detour && binding().roster.activeId === instanceId
        if (!isWaiting) return
        showError(formatAuthUiError(failure, 'Unable to retry this Deployment.'))
        change({ detour: { kind: 'unreachable', instanceId } })
      }
    },

    addAnotherDeployment() {
      const { activeId: originId } = binding().roster
      if (!originId) return
      change({ adding: { originId, provisionalId: null }, detour: { kind: 'form' } })
      // The runner leaves the typed address alone while no deployment is shown, so the former one
      // would still stand in the form.
      store.setState({ loomwellUrlInput: '', loomwellUrlError: '' })
      host.current.onBaseUrlEditing()
    },

    async cancelAddDeployment() {
      const { adding, roster } = binding()
      showError('')
      if (adding && !adding.provisionalId) {
        // Unreachable, unlike recovery, gives way to a session: if the first deployment has
        // recovered meanwhile, rebind ends this detour at once and its workspace opens.
        change({ adding: null, detour: { kind: 'unreachable', instanceId: adding.originId } })
      } else if (adding || store.getState().canCancelAddDeployment) {
        const instanceId = adding?.provisionalId ?? roster.activeId
        // Without an adding, the way back from a signed-out deployment leads to the last of the
        // others that are signed in.
        const returnTo = adding?.originId ?? store.getState().otherDeployments.at(-1)?.id
        if (instanceId) await rosterChanges(() => leave(instanceId, returnTo))
        change({ adding: null, detour: null })
      }
    },

    async switchSavedDeployment(instanceId) {
      try {
        await platform.roster.switch(instanceId)
        change({ detour: null })
      } catch (failure) {
        showError(formatAuthUiError(failure, 'Unable to switch Deployment.'))
      }
    },
  }
}
