import { join } from 'node:path'
import type { HostDialogs, HostWindow } from '@loomwell/desktop-host'
import type {
  ConnectPreparedResult,
  LocalBridgeConnectionStatus,
  SavedFolder,
} from '@shared/bridge'
import { filledText } from '@shared/json/checks'
import type { Clock } from '@shared/time/clock'
import type { Secrets } from '../files/secrets'
import type { Instances } from '../instances'
import { killCommandsOf } from './commands'
import {
  connectFolder,
  createFolderConnections,
  createFolderOwners,
  createLeases,
  createSavedFolders,
  SAVED_FOLDERS_FILE,
} from './connections'
import { createDispatcher, createOperationJournal, JOURNAL_FILE } from './operations'

/** The folders of this machine that the agents of a conversation may work in, for one launch. */
export interface LocalFolders {
  /**
   * Picks up what an earlier run left open and asks for work, until the returned function forgets every connection
   * without telling the deployments.
   */
  start(): () => void
  /** Ends every connection of an instance at once, and tells its deployment meanwhile; never fails. */
  revokeInstance(instanceId: string): Promise<void>

  // For the user of the active deployment
  listShortcuts(): Promise<SavedFolder[]>
  removeShortcut(shortcutId: unknown): Promise<void>
  /** Returns null when the user picked no folder. */
  connectPrepared(request: unknown, window: HostWindow): Promise<ConnectPreparedResult | null>
  statusForRenderer(conversationId: unknown): Promise<LocalBridgeConnectionStatus | null>
  disconnect(conversationId: unknown): Promise<void>
}

export interface LocalFoldersDeps {
  dataDirectory: string
  dialogs: Pick<HostDialogs, 'openFile'>
  secrets: Secrets
  clock: Clock
  instances: Pick<Instances, 'roster' | 'sessions'>
}

export function createLocalFolders(deps: LocalFoldersDeps): LocalFolders {
  const { clock, dataDirectory, dialogs, instances, secrets } = deps
  const owners = createFolderOwners(instances)
  const leases = createLeases(owners, clock)
  const connections = createFolderConnections(owners, leases, clock, (conversationId) => {
    killCommandsOf(conversationId).catch((error) =>
      console.error('[localFolders] A command may still be running', error),
    )
  })
  const savedFolders = createSavedFolders(join(dataDirectory, SAVED_FOLDERS_FILE))
  const journal = createOperationJournal({
    path: join(dataDirectory, JOURNAL_FILE),
    secrets,
    // A folder in which nothing can be done must not look connected.
    onUnavailable: () => void connections.disconnectAll(),
  })
  const dispatcher = createDispatcher({ connections, owners, journal, clock })

  function resumeJournal() {
    journal.resume().catch((error) => {
      console.error('[localFolders] What an earlier run left open cannot be reported yet', error)
    })
  }

  return {
    start() {
      // A session has read its token from the keychain, so the journal can be read, too.
      const endings = [
        instances.sessions.onSessionAvailabilityChanged(resumeJournal),
        dispatcher.start(),
        connections.forgetAll,
      ]
      return () => endings.forEach((end) => end())
    },
    async revokeInstance(instanceId) {
      // Switching to another deployment doesn't wait for this one: a lease that stays runs out by itself.
      void connections.disconnectAll(instanceId)
    },

    async listShortcuts() {
      const owner = owners.current()
      return owner ? savedFolders.list(owner) : []
    },
    async removeShortcut(shortcutId) {
      if (!filledText(shortcutId)) throw new Error('invalid_shortcut')
      const owner = owners.current()
      if (!owner) throw new Error('Sign in to remove a saved folder.')
      savedFolders.remove(shortcutId, owner)
    },
    connectPrepared: (request, window) =>
      connectFolder(
        { dialogs, owners, leases, connections, savedFolders, openJournal: journal.open },
        request,
        window,
      ),
    statusForRenderer: async (conversationId) =>
      filledText(conversationId) ? connections.statusFor(conversationId) : null,
    async disconnect(conversationId) {
      if (filledText(conversationId)) await connections.disconnect(conversationId)
    },
  }
}
