import { createContext, useContext } from 'react'
import type { LoomwellBridge } from '@shared/bridge'
import { systemClock } from '@shared/time/clock'
import { createWorkspaceEvents } from '../loomwell/workspaceEvents'
import type { WebCommands } from '../loomwell/transport'
import { socketsOf } from '../sockets/socket'
import { createBrandings, type Brandings } from './branding'
import type { ConnectionPlatform } from './connection'
import { createInstanceRoster, type InstanceRoster } from './instanceRoster'

/** What a page gets from where it runs: a window of the program, or a browser. */
export interface PagePlatform extends ConnectionPlatform {
  /** Absent on the web. */
  bridge?: LoomwellBridge
  roster: InstanceRoster
  brandings: Brandings
}

/** Made once, where the page is put together. */
export function createPagePlatform(webCommands: WebCommands): PagePlatform {
  const bridge = window.loomwell
  const transport = { bridge, webCommands, clock: systemClock }
  return {
    ...transport,
    openSocket: socketsOf(WebSocket),
    events: createWorkspaceEvents(),
    otherWindows: new BroadcastChannel('loomwell.changes'),
    roster: createInstanceRoster(bridge),
    brandings: createBrandings(transport),
  }
}

export const PlatformContext = createContext<PagePlatform | null>(null)

export function usePlatform(): PagePlatform {
  const platform = useContext(PlatformContext)
  if (!platform) throw new Error('The page is not put together: PlatformContext has no value.')
  return platform
}
