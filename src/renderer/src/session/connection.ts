import { createContext, useContext } from 'react'
import type { Session } from '@shared/session'
import type { WorkspaceEvents } from '../services/loomwell/knowledgeEvents'
import type { LoomwellTransport } from '../services/loomwell/transport'

/** How components reach the deployment that the window shows, for the person who is signed in. */
export interface Connection {
  session: Session
  transport: LoomwellTransport
  events: WorkspaceEvents
}

export const ConnectionContext = createContext<Connection | null>(null)

/** Null while nobody is signed in. The same record as long as the session lasts, whatever its token. */
export const useConnection = (): Connection | null => useContext(ConnectionContext)
