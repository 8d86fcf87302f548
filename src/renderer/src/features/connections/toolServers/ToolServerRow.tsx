/*
 * Draws one tool server with its state and the actions that fit it, and carries those actions out.
 * The component decides what to show from the record alone, while useToolServer talks to the
 * deployment and puts each answer into the shared list, from which the row is drawn again.
 * Toggling, re-checking and removing share one save; authenticating runs as a browser visit and
 * reports its own outcome.
 */
import { Pencil, RefreshCw } from 'lucide-react'
import { Button } from '@renderer/kit/controls/Button'
import { FormMessage } from '@renderer/kit/controls/FormMessage'
import { IconButton } from '@renderer/kit/controls/IconButton'
import { Spinner } from '@renderer/kit/controls/Spinner'
import { AppRow } from '@renderer/kit/settings/AppRow'
import { RemovalButton } from '@renderer/kit/settings/RemovalButton'
import { SavedToggle } from '@renderer/kit/settings/SavedToggle'
import type { McpConnection } from '@renderer/services/loomwell/integrations/integrationRecords'
import { wordVisitFailure } from '@renderer/services/saving/browserVisits'
import { isDesktopRuntime } from '@renderer/services/loomwell/transport'
import {
  listShows,
  showInList,
  showRecord,
  useListSaving,
} from '@renderer/services/saving/useListSaving'
import type { Connections } from '../connectionsOf'
import { transportName } from './transportNames'

/**
 * The row carries this id and findServerButton searches the page for it, so both must build it
 * here. A server with the id "abc" becomes "tool-server-abc".
 */
const rowIdOf = ({ id }: McpConnection) => `tool-server-${id}`

/** Where the keyboard goes on when the form of a server has closed. */
export const findServerButton = (server: McpConnection | null): HTMLElement | null =>
  (server &&
    document.getElementById(rowIdOf(server))?.querySelector('[aria-label="Edit MCP server"]')) ??
  null

interface ToolServerRowProps {
  connections: Connections
  server: McpConnection
  onEdit(): void
}

export function ToolServerRow({ connections, server, onEdit }: ToolServerRowProps) {
  const { toggle, authenticate, recheck, remove, isSaving } = useToolServer(connections, server)
  // A record without enabled counts as switched on. The arrival check in toggle assumes the same,
  // and the two must agree.
  const { label, transport, url, command, enabled = true, auth_required, last_error } = server
  // A local server is described by its command instead of its URL, and gets no edit button.
  const isLocal = transport === 'stdio'
  // Missing authentication goes before last_error, which stays hidden until auth_required is gone.
  const problem = auth_required
    ? 'Authentication required. Connect this MCP server before agent runs can use it.'
    : last_error

  return (
    <AppRow
      id={rowIdOf(server)}
      label={label}
      description={isLocal ? command || 'No command configured.' : url || 'No URL configured.'}
      actions={
        <>
          {auth_required && (
            <Button
              variant="primary"
              disabled={!url && 'Add its URL with “Edit” first.'}
              onClick={() => void authenticate()}
            >
              Authenticate
            </Button>
          )}
          {url && (
            <IconButton
              variant="borderless"
              aria-label="Re-check MCP server"
              title="Re-check connection"
              onClick={() => void recheck()}
            >
              {isSaving ? <Spinner /> : <RefreshCw />}
            </IconButton>
          )}
          {!isLocal && (
            <IconButton
              variant="borderless"
              aria-label="Edit MCP server"
              title="Edit"
              onClick={onEdit}
            >
              <Pencil />
            </IconButton>
          )}
          <SavedToggle
            checked={enabled}
            label={['Enable MCP server', 'Disable MCP server']}
            onSave={toggle}
          />
          <RemovalButton
            name={label}
            label="Remove MCP server"
            hasSecret={Boolean(server.has_headers || server.has_env)}
            onRemove={remove}
          >
            Your agents can no longer use {label}.
          </RemovalButton>
        </>
      }
    >
      <small>
        {[
          transportName(transport),
          server.has_headers && 'headers stored',
          server.has_env && 'env stored',
        ]
          .filter(Boolean)
          .join(' · ')}
      </small>
      {problem && <FormMessage>{problem}</FormMessage>}
    </AppRow>
  )
}

function useToolServer(
  { client, notices, toolServers, visits }: Connections,
  server: McpConnection,
) {
  const { id, label } = server
  // One save serves toggle, recheck and remove, so isSaving does not tell which of them is
  // running. The spinner stands in the re-check button for all three.
  const { save, isSaving } = useListSaving(label, toolServers, notices)
  // Lists what the deployment answered rather than what was asked for, matched by id.
  const show = (next: McpConnection) => showRecord(toolServers, next, (each) => each.id)

  return {
    isSaving,

    // With enabled missing in the record, switching on counts as arrived, while switching off
    // needs an explicit false.
    toggle: (enabled: boolean) =>
      save(async () => show(await client.updateMcpConnection(id, { enabled })), {
        done: enabled ? 'MCP server enabled.' : '',
        hasArrived: listShows(toolServers, (servers) =>
          servers.some((each) => each.id === id && (each.enabled ?? true) === enabled),
        ),
      }),

    async authenticate() {
      // Ends here with an error notice, before any visit has begun.
      if (!isDesktopRuntime()) {
        const message = 'MCP OAuth is only available in the desktop app.'
        return notices.tell({ kind: 'error', message })
      }
      notices.tell({ kind: 'progress', message: 'Opening MCP authentication…' })
      try {
        // The visits belong to the connection and not to this row, and the server's id names this
        // one.
        const next = await visits.run(id, () => client.connectMcpDesktop(id))
        // A visit that ends without a record changes nothing in the list and must not be reported
        // as a success.
        if (!next) return
        show(next)
        notices.tell({ kind: 'success', message: 'MCP server authenticated.' })
      } catch (failure) {
        // The button drops the promise, so a failure has to be caught and worded here or nobody
        // would hear of it.
        notices.tell({ kind: 'error', message: wordVisitFailure(failure) }, label)
      }
    },

    async recheck() {
      // The check sets this from inside save, and it is read only after save has finished. If the
      // answer has auth_required true, isOpen becomes false and the notice says that
      // authentication is still required.
      let isOpen = true
      const check = async () => {
        const next = await client.recheckMcpConnection(id)
        isOpen = !next.auth_required
        show(next)
      }
      // Started here but awaited further down, so that the progress notice comes after anything
      // that save does at once. The text for done is empty because the right words depend on the
      // answer.
      const running = save(check, { done: '' })
      notices.tell({ kind: 'progress', message: 'Re-checking MCP server…' })
      // Without a successful save isOpen still has its initial true, and going on would call the
      // server reachable.
      if (!(await running)) return
      const message = isOpen
        ? 'MCP server is reachable.'
        : 'MCP server still requires authentication.'
      // Also a success when authentication is missing: the check itself got its answer.
      notices.tell({ kind: 'success', message })
    },

    remove: () =>
      save(
        async () => {
          await client.deleteMcpConnection(id)
          // A deletion brings back no record to show, so the entry is filtered out by id.
          // hasArrived below looks for the same thing, a list without that id.
          showInList(toolServers, (servers) => servers.filter((each) => each.id !== id))
        },
        {
          done: 'MCP server removed.',
          // After a lost answer the next attempt is refused: there is nothing to remove any more.
          isUnknown: () => true,
          hasArrived: listShows(toolServers, (servers) => !servers.some((each) => each.id === id)),
        },
      ),
  }
}
