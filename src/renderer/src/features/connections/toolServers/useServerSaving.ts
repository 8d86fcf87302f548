import { useRef } from 'react'
import type { McpConnection } from '@renderer/services/loomwell/integrations/integrationRecords'
import { isOutcomeUnknown } from '@renderer/services/loomwell/transport'
import { useDeploymentSaving, wordDeploymentFailure } from '@renderer/services/useDeploymentSaving'
import { showInList } from '@renderer/services/useListSaving'
import type { Connections } from '../connectionsOf'
import type { EditedServer, ServerEditor } from './createServerEditor'
import {
  changeOf,
  FormProblem,
  headerDifference,
  type ServerChange,
  type ServerForm,
} from './serverForm'

/** Stores the form of a tool server, and keeps it open when not all of it was stored. */
export function useServerSaving(connections: Connections, editor: ServerEditor) {
  const { client, notices, toolServers } = connections
  const { save, isSaving } = useDeploymentSaving('MCP server', {
    tell: notices.tell,
    failure: (cause) =>
      cause instanceof FormProblem ? cause.message : wordDeploymentFailure(cause),
  })

  function show(server: McpConnection) {
    showInList(toolServers, (servers) => {
      const others = servers.filter(({ id }) => id !== server.id)
      return others.length < servers.length
        ? servers.map((each) => (each.id === server.id ? server : each))
        : [server, ...others]
    })
  }

  async function write(server: McpConnection | null, change: ServerChange) {
    const { payload, clearsHeaders, headerNames } = change
    if (server && clearsHeaders) {
      editor.follow(await client.updateMcpConnection(server.id, { headers: null }))
    }
    const stored = server
      ? await client.updateMcpConnection(server.id, payload)
      : await client.createMcpConnection(payload)
    show(stored)
    const difference = headerDifference(headerNames, stored)
    if (!difference) return
    editor.follow(stored)
    throw new FormProblem(difference)
  }

  /** Those from before the first attempt: a lost answer may have brought another one. */
  const known = useRef<ReadonlySet<string>>(null)
  async function readKnown() {
    if (!toolServers.store.getState().data) await toolServers.refresh()
    const { data } = toolServers.store.getState()
    return data && new Set(data.map(({ id }) => id))
  }
  const lookFor = (form: ServerForm) => async () => {
    const before = known.current
    if (!before) return false
    const servers = await client.listMcpConnections()
    const isThere = servers.some(
      ({ id, label, url }) =>
        !before.has(id) && label === form.label.trim() && url === form.url.trim(),
    )
    if (isThere) toolServers.replace(servers)
    return isThere
  }

  async function submit({ record: server, form }: EditedServer) {
    known.current ??= await readKnown()
    const isSaved = await save(async () => write(server, changeOf(form, server)), {
      isUnknown: (cause) => !(cause instanceof FormProblem) && isOutcomeUnknown(cause),
      ...(server
        ? { done: 'MCP server updated.' }
        : { done: 'MCP server added.', addsEntry: true, hasArrived: lookFor(form) }),
    })
    if (isSaved) editor.end()
  }

  return { submit, isSaving }
}
