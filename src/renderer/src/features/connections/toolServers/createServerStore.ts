import { createSaving, type Saving } from '@renderer/kit/lib/createSaving'
import type { IntegrationClient } from '@renderer/services/loomwell/integrations/integrationClient'
import type { McpConnection } from '@renderer/services/loomwell/integrations/integrationRecords'
import type { Connection } from '@renderer/services/session/connection'
import { createSentEntry } from '@renderer/services/saving/sentEntry'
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
  const sent = createSentEntry(client.listMcpConnections)
  return {
    saving: createSaving(clock),

    async write({ record: server, form }, onPartlyStored, signal) {
      const { payload, clearsHeaders, headerNames } = changeOf(form, server)
      if (!server) await sent.begin(form)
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
      sent.forget()
      const difference = headerDifference(headerNames, stored)
      if (!difference) return
      onPartlyStored(stored)
      throw new FormProblem(difference)
    },

    async hasArrived(form) {
      const [label, url] = [form.label.trim(), form.url.trim()]
      const found = await sent.find(form, (each) => each.label === label && each.url === url)
      if (found) showRecord(toolServers, found, ({ id }) => id)
      return found !== undefined
    },

    forget: sent.forget,
  }
}
