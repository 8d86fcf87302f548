import type { HostDialogs, HostWindow } from '@loomwell/desktop-host'
import type {
  ConnectPreparedResult,
  LocalBridgeConnectionStatus,
  SavedFolder,
} from '@shared/bridge'
import type { Clock } from '@shared/time/clock'
import type { Secrets } from '../files/secrets'
import type { Instances } from '../instances'

/** The folders of this machine that the agents of a conversation may work in, for one launch. */
export interface LocalFolders {
  /** Picks up what an earlier run left open and asks for work from now on. */
  start(): void
  /** Forgets every connection without telling the deployments. */
  stop(): void
  /** Ends every connection of an instance; never fails. */
  revokeInstance(instanceId: string): Promise<void>

  // For the user of the active deployment
  listShortcuts(): Promise<SavedFolder[]>
  removeShortcut(shortcutId: unknown): Promise<void>
  /** Answers null when the user picked no folder. */
  connectPrepared(request: unknown, window: HostWindow): Promise<ConnectPreparedResult | null>
  statusForRenderer(conversationId: unknown): Promise<LocalBridgeConnectionStatus | null>
  disconnect(conversationId: unknown): Promise<void>
}

export interface LocalFoldersDeps {
  dataDirectory: string
  dialogs: HostDialogs
  secrets: Secrets
  clock: Clock
  instances: Instances
}

/** This build connects no folders. */
export function createLocalFolders(_deps: LocalFoldersDeps): LocalFolders {
  return {
    start() {},
    stop() {},
    async revokeInstance() {},
    listShortcuts: async () => [],
    async removeShortcut() {},
    async connectPrepared() {
      throw new Error('local_bridge_unavailable')
    },
    statusForRenderer: async () => null,
    async disconnect() {},
  }
}
