import { createContext, useContext } from 'react'
import type { Session } from '@shared/session'
import type { Clock } from '@shared/time/clock'
import type { ChatStreams } from '../chatStream'
import type { ChatDesktop } from '../chatStream/desktop'
import type { ConversationEvents } from '../loomwell/conversationRooms'
import type { WorkspaceEvents } from '../loomwell/workspaceEvents'
import type { LoomwellTransport, TransportPlatform } from '../loomwell/transport'
import type { SocketPlatform } from '../sockets/socket'
import type { PageMemory } from '../reading/pageMemory'
import type { DraftKeeper } from '../drafts/draftKeeper'
import type { InstanceRoster, WayOut } from './instanceRoster'

/** How the window reaches the deployment that it shows, for the person who is signed in. */
export interface Connection {
  readonly session: Session
  readonly transport: LoomwellTransport
  readonly events: WorkspaceEvents
  /** Everybody listens here to what happens in a conversation: it has one socket for all of them. */
  readonly conversationEvents: ConversationEvents
  readonly chatStreams: ChatStreams
  /** Where whatever people have begun to write lies until it is sent or stored. */
  readonly drafts: DraftKeeper
  /** What pages showed last, for whoever comes back to them. */
  readonly memory: PageMemory
  readonly clock: Clock
  /** Has something finished before the person goes elsewhere. They stay when it fails. */
  beforeLeaving(finish: (way: WayOut) => Promise<void>): void
}

export interface ConnectionPlatform extends TransportPlatform, SocketPlatform {
  /** Those of whichever deployment the window shows. */
  events: WorkspaceEvents
  /** Hears when another window of this browser or program may have changed what pages show. */
  otherWindows?: Pick<BroadcastChannel, 'postMessage' | 'addEventListener'>
  /** One for all connections of a page. */
  drafts?: DraftKeeper
  /** Absent on the web. */
  bridge?: TransportPlatform['bridge'] & ChatDesktop
  /** Without it nobody is held up. */
  roster?: Pick<InstanceRoster, 'beforeDeploymentSwitch'>
}

export const ConnectionContext = createContext<Connection | null>(null)

/** Null while nobody is signed in. The same record as long as the session lasts, whatever its token. */
export const useConnection = (): Connection | null => useContext(ConnectionContext)
