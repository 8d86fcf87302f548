/*
 * Shows the tool servers from the shared resource and, below them, what ListRest makes of loading,
 * failure and emptiness. Since it subscribes to the store, a record that a row or the form puts
 * into that resource shows up here without a new request. Retrying loads the list again.
 */
import { useStore } from 'zustand'
import { ListRest } from '@renderer/kit/settings/ListRest'
import { formatLoomwellError } from '@renderer/services/loomwell/transport'
import type { Connections } from '../connectionsOf'
import type { ServerEditor } from './createServerEditor'
import { ToolServerRow } from './ToolServerRow'

interface ToolServerListProps {
  connections: Connections
  editor: ServerEditor
}

/** The tool servers that somebody has added for themselves. */
export function ToolServerList({ connections, editor }: ToolServerListProps) {
  const { notices, toolServers } = connections
  const { data, error, loading } = useStore(toolServers.store)
  // Null, before the first answer, is drawn like an empty list. isAnswered below keeps the two
  // apart.
  const servers = data ?? []
  return (
    <>
      <ul className="managed-app-cards" aria-label="Servers">
        {servers.map((server) => (
          <ToolServerRow
            key={server.id}
            connections={connections}
            server={server}
            onEdit={() => {
              // Removes what an earlier action said before the form takes over.
              notices.tell(null)
              void editor.open(server)
            }}
          />
        ))}
      </ul>
      <ListRest
        isLoading={loading}
        isAnswered={data !== null}
        hasItems={servers.length > 0}
        error={error && formatLoomwellError(error)}
        texts={{ loading: 'Loading MCP servers…', empty: 'No MCP servers connected' }}
        onRetry={() => void toolServers.refresh()}
      />
    </>
  )
}
