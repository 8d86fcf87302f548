import { createStore } from 'zustand/vanilla'
import type {
  AddedInstance,
  AddInstanceRequest,
  LoomwellBridge,
  PublicRoster,
} from '@shared/bridge'
import { onceSeen } from '@renderer/kit/lib/firstScreen'
import type { ReadableStore } from '@renderer/kit/lib/readableStore'

export interface RosterState extends PublicRoster {
  /** Deployments in the background that something new has arrived from. */
  badgeMap: ReadonlyMap<string, true>
  /** The main process has told what there is. */
  isKnown: boolean
}

interface RosterBridge {
  instances: Pick<LoomwellBridge['instances'], 'list' | 'add' | 'switch' | 'signOut' | 'onChanged'>
  events: LoomwellBridge['events']
}

/** The deployments of the program as this window sees them. On a web page there are none. */
export interface InstanceRoster {
  readonly store: ReadableStore<RosterState>
  /** Asks the main process, so that the first screen is the right one. Without an answer nothing is known. */
  read(): Promise<void>
  /** Listens to the main process until the returned function is called. */
  start(): () => void
  switch(instanceId: string): Promise<void>
  add(request: AddInstanceRequest): Promise<AddedInstance>
  /** Takes the deployment off the roster. */
  signOut(instanceId: string): Promise<void>
  /**
   * Has something finished before the person leaves the deployment or signs out: saving what they wrote.
   * They stay when it fails, so it limits its own time. Returns a function that cancels this.
   */
  beforeDeploymentSwitch(finish: (way: WayOut) => Promise<void>): () => void
  /** Resolves when everything is finished that has to be. */
  readyToLeave(way: WayOut): Promise<void>
}

/** After a switch everything is still there when the person comes back; after a log-out nothing is. */
export type WayOut = 'switch' | 'logout'

const EMPTY: RosterState = {
  instances: [],
  activeId: null,
  activeAccessToken: null,
  activeIdentity: null,
  badgeMap: new Map(),
  isKnown: false,
}

export function createInstanceRoster(bridge: RosterBridge | undefined): InstanceRoster {
  const store = createStore<RosterState>()(() => EMPTY)
  const unfinished = new Set<{ finish(way: WayOut): Promise<void> }>()

  function take(roster: PublicRoster) {
    store.setState({ ...roster, isKnown: true })
    clearBadge(roster.activeId)
  }

  function clearBadge(instanceId: string | null) {
    const { badgeMap } = store.getState()
    if (instanceId === null || !badgeMap.has(instanceId)) return
    store.setState({ badgeMap: new Map([...badgeMap].filter(([id]) => id !== instanceId)) })
  }

  function setBadge(instanceId: string) {
    const { badgeMap } = store.getState()
    if (badgeMap.has(instanceId)) return
    store.setState({ badgeMap: new Map([...badgeMap, [instanceId, true]]) })
  }

  async function read() {
    const { instances } = store.getState()
    try {
      const roster = await bridge?.instances.list()
      // What was pushed meanwhile is newer.
      if (roster && store.getState().instances === instances) take(roster)
    } catch (error) {
      console.error('[instances] Unable to read the roster.', error)
    }
  }

  const readyToLeave = async (way: WayOut) => {
    await Promise.all([...unfinished].map(({ finish }) => finish(way)))
  }

  return {
    store,
    read,
    start() {
      if (!bridge) return () => undefined
      const subscriptions = [
        bridge.instances.onChanged(take),
        bridge.events.onFrame(({ channel, instanceId }) => {
          const isBackground = instanceId !== store.getState().activeId
          if (channel === 'notifications' && isBackground) setBadge(instanceId)
        }),
        onceSeen(() => void read()),
      ]
      return () => subscriptions.forEach((unsubscribe) => unsubscribe())
    },
    async switch(instanceId) {
      if (!bridge) return
      if (instanceId !== store.getState().activeId) await readyToLeave('switch')
      clearBadge(instanceId)
      await bridge.instances.switch(instanceId)
    },
    async add(request) {
      if (!bridge) throw new Error('Not in desktop runtime.')
      await readyToLeave('switch')
      return bridge.instances.add(request)
    },
    async signOut(instanceId) {
      if (!bridge) return
      if (instanceId === store.getState().activeId) await readyToLeave('logout')
      clearBadge(instanceId)
      await bridge.instances.signOut(instanceId)
    },
    beforeDeploymentSwitch(finish) {
      const entry = { finish }
      unfinished.add(entry)
      return () => void unfinished.delete(entry)
    },
    readyToLeave,
  }
}
