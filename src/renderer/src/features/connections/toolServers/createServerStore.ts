import { createSaving, type Saving } from '@renderer/kit/lib/createSaving'
import type { IntegrationClient } from '@renderer/services/loomwell/integrations/integrationClient'
import type { McpConnection } from '@renderer/services/loomwell/integrations/integrationRecords'
import type { Connection } from '@renderer/services/session/connection'
import { showRecord } from '@renderer/services/saving/useListSaving'
import type { Resource } from '@renderer/services/reading/useResource'
import type { EditedServer } from './createServerEditor'
import { changeOf, FormProblem, headerDifference, type ServerForm } from './serverForm'

/** Stores tool servers. It outlasts their form, so that nothing is added twice when people leave it meanwhile. */
export interface ServerStore {
  readonly saving: Saving
  /** Calls back with what the deployment has when only a part is stored as it was typed. */
  write(
    edited: EditedServer,
    onPartlyStored: (server: McpConnection) => void,
    signal: AbortSignal,
  ): Promise<void>
  /** Looks whether a new server has arrived although its answer was lost. */
  hasArrived(form: ServerForm): Promise<boolean>
  /** The next new server is another one. */
  forget(): void
}

interface ServerStoreContext {
  clock: Connection['clock']
  client: IntegrationClient
  toolServers: Resource<McpConnection[]>
}

export function createServerStore(context: ServerStoreContext): ServerStore {
  const { clock, client, toolServers } = context
  /** The ids from before the first attempt to add a server: a lost answer may have brought another one. */
  let before: ReadonlySet<string> | null = null
  let lastSent = ''

  async function readIds() {
    if (!toolServers.store.getState().data) await toolServers.refresh()
    const { data } = toolServers.store.getState()
    return data && new Set(data.map(({ id }) => id))
  }

  return {
    saving: createSaving(clock),

    async write({ record: server, form }, onPartlyStored, signal) {
      const { payload, clearsHeaders, headerNames } = changeOf(form, server)
      if (!server) before ??= await readIds()
      lastSent = JSON.stringify(form)
      if (server && clearsHeaders) {
        const cleared = await client.updateMcpConnection(server.id, { headers: null })
        // Whoever was told that nobody answers may have typed something else since.
        signal.throwIfAborted()
        onPartlyStored(cleared)
      }
      const stored = server
        ? await client.updateMcpConnection(server.id, payload)
        : await client.createMcpConnection(payload)
      showRecord(toolServers, stored, ({ id }) => id)
      signal.throwIfAborted()
      before = null
      const difference = headerDifference(headerNames, stored)
      if (!difference) return
      onPartlyStored(stored)
      throw new FormProblem(difference)
    },

    async hasArrived(form) {
      const known = before
      // Corrected headers would be lost if an earlier server were taken for this one.
      if (!known || lastSent !== JSON.stringify(form)) return false
      const { label, url } = form
      const servers = await client.listMcpConnections()
      const isThere = servers.some(
        (each) => !known.has(each.id) && each.label === label.trim() && each.url === url.trim(),
      )
      if (isThere) toolServers.replace(servers)
      return isThere
    },

    forget() {
      before = null
    },
  }
}
