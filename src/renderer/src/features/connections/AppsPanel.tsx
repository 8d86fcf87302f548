/*
 * Shows the settings for apps and tool servers under two tabs, and puts the server form in their
 * place while a server is being edited. The chosen tab and the editor live in stores outside the
 * components, so drawing the panel anew does not reset them. The panel also picks up connections
 * that people finished in the browser, which arrive either in the query of the location or as a
 * waiting claim. Both kinds of outcome belong to the notices shown below the panel.
 */
import { Plus } from 'lucide-react'
import { useEffect, useRef } from 'react'
import { useStore } from 'zustand'
import { createStore } from 'zustand/vanilla'
import { Button } from '@renderer/kit/controls/Button'
import { Tabs } from '@renderer/kit/controls/Tabs'
import { useStarted } from '@renderer/kit/lib/useStarted'
import { useLocation } from '@renderer/kit/router/Router'
import { onePerPage } from '@renderer/kit/settings/onePerPage'
import { SettingsGroup } from '@renderer/kit/settings/SettingsGroup'
import { SectionNotice } from '@renderer/services/saving/SectionNotice'
import { type Connection, useConnection } from '@renderer/services/session/connection'
import { reopenWhileSaving } from '@renderer/services/drafts/formEditor'
import { useSettingsNavigation } from '@renderer/services/workspace/useSettingsNavigation'
import { ManagedApps } from './apps/ManagedApps'
import './AppsPanel.css'
import { type Connections, connectionsOf } from './connectionsOf'
import { useReturningClaims } from './returningClaims'
import { createServerEditor } from './toolServers/createServerEditor'
import { ToolServerForm } from './toolServers/ToolServerForm'
import { ToolServerList } from './toolServers/ToolServerList'
import { findServerButton } from './toolServers/ToolServerRow'

const TABS = [
  { value: 'managed', label: 'Apps' },
  { value: 'mcp', label: 'MCP' },
] as const
/**
 * Derived from the list of tabs, whose const assertion keeps the values as literals; without it
 * any string would pass as a tab.
 */
type TabName = (typeof TABS)[number]['value']

/** Both are still as they were when people come back from another section. */
const useChosenTab = onePerPage(() => createStore<{ tab: TabName }>()(() => ({ tab: 'managed' })))
const useServerEditor = onePerPage(reopenWhileSaving(createServerEditor))

export function AppsPanel() {
  const connection = useConnection()
  return connection && <Apps connection={connection} />
}

function Apps({ connection }: { connection: Connection }) {
  const connections = connectionsOf(connection)
  const { notices, serverStore, toolServers } = connections
  const chosen = useChosenTab()
  const { tab } = useStore(chosen)
  const editor = useServerEditor(connection, serverStore.saving)
  const { edited } = useStore(editor.store)
  useStarted(toolServers)
  useReturned(connection, connections)

  // This button is out of the page while the form is open. The form therefore gets a function that
  // looks for the opener when called: the button of the edited server's row if there is one, else
  // this button.
  const addButton = useRef<HTMLButtonElement>(null)

  function addServer() {
    // Clears the notice of an earlier action before the form opens.
    notices.tell(null)
    // The button stands above both tabs. Switching first means that the list of servers is what
    // appears once the form closes.
    chosen.setState({ tab: 'mcp' })
    // Null stands for a server that does not exist yet.
    void editor.open(null)
  }

  // Every value but managed is treated as MCP, so a third tab would need its own branch in the
  // title, the caption and the content.
  const isManaged = tab === 'managed'
  return (
    <>
      {edited ? (
        <ToolServerForm
          connections={connections}
          editor={editor}
          edited={edited}
          findOpener={() => findServerButton(edited.record) ?? addButton.current}
        />
      ) : (
        <SettingsGroup
          isFirst
          title={isManaged ? 'Apps' : 'MCP servers'}
          caption={
            isManaged
              ? 'Connect the apps Loomwell can use while you work.'
              : 'Connect external tools and data sources for your Loomwell agent runs.'
          }
          actions={
            <Button ref={addButton} onClick={addServer}>
              <Plus />
              Add MCP
            </Button>
          }
        >
          <Tabs
            label="Apps sections"
            items={TABS}
            value={tab}
            onChange={(next) => chosen.setState({ tab: next })}
          >
            {isManaged ? (
              <ManagedApps connections={connections} />
            ) : (
              <ToolServerList connections={connections} editor={editor} />
            )}
          </Tabs>
        </SettingsGroup>
      )}
      <SectionNotice notices={notices} />
    </>
  )
}

/** Ends what people have finished in their browser, or says how it ended there. */
function useReturned({ session }: Connection, { accounts, notices }: Connections) {
  const { search } = useLocation()
  const { openSettings } = useSettingsNavigation()
  useEffect(() => {
    const query = new URLSearchParams(search)
    const outcome = query.get('google')
    // Null means that the location has no such parameter, as on an ordinary visit, and people stay
    // where they are. Any other value leads on to the apps section, also one that has no notice of
    // its own.
    if (outcome === null) return
    if (outcome === 'success')
      notices.tell({ kind: 'success', message: 'Google connected successfully.' })
    // An empty message falls back to the general words as well, which a check for null alone would
    // let through.
    if (outcome === 'error')
      notices.tell({ kind: 'error', message: query.get('message') || 'Google connection failed.' })
    // Whoever loads the page again has heard it already.
    openSettings('apps')
  }, [search, notices, openSettings])

  const claims = useReturningClaims()
  // The effect below does not read the count. It is there so that a change in the store of claims
  // runs the effect again while the panel is already open.
  const count = useStore(claims.store)
  useEffect(() => {
    // Asked for with the session, so that what comes back depends on who is signed in.
    const claim = claims.take(session)
    if (claim) void accounts.finish(claim)
  }, [claims, count, session, accounts])
}
