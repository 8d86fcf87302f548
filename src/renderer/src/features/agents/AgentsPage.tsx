/*
 * Puts the agent list, the Builder and the drafts on one page for the current session. Agents
 * makes a catalogue and a builder for its connection and links them: a draft changed by the
 * builder calls the catalogue's refreshSoon, so the catalogue has to be made first. Which draft is
 * open is held here and shared by the list and the drafts. An open run history hides the workbench
 * instead of leaving it out.
 */
import { useMemo, useState } from 'react'
import { useRunHistory } from '@renderer/features/agentRuns'
import { useStarted } from '@renderer/kit/lib/useStarted'
import { WaitingCard } from '@renderer/kit/pages/WaitingCard'
import { type Connection, useConnection } from '@renderer/services/session/connection'
import { sessionScopeKey } from '@renderer/services/session/scopeKeys'
import { usePlatform } from '@renderer/services/session/platform'
import './AgentsPage.css'
import { AgentWorkbench } from './AgentWorkbench'
import { AgentBuilderPanel } from './builder/AgentBuilderPanel'
import { createAgentBuilder } from './builder/createAgentBuilder'
import { createAgentCatalogue } from './catalogue/createAgentCatalogue'
import { AgentDrafts } from './draft/AgentDrafts'
import { AgentsPane } from './list/AgentsPane'
import { useAgentNames } from './useAgentReviews'

/** All agents, and beside them the Builder with the drafts that it makes. */
export function AgentsPage() {
  const connection = useConnection()
  if (!connection) return <WaitingCard />
  // The key makes another session scope begin with fresh state, so an open draft or run history is
  // not carried over into it.
  return <Agents key={sessionScopeKey(connection.session)} connection={connection} />
}

function Agents({ connection }: { connection: Connection }) {
  const { openSocket } = usePlatform()
  const catalogue = useStarted(useMemo(() => createAgentCatalogue(connection), [connection]))
  const builder = useStarted(
    useMemo(
      () => createAgentBuilder({ connection, openSocket, onDraftChanged: catalogue.refreshSoon }),
      [connection, openSocket, catalogue],
    ),
  )
  const names = useAgentNames(catalogue)
  const runs = useRunHistory()
  /** The agent whose draft is open. */
  const [editing, setEditing] = useState<string | null>(null)

  /** Also for the agent that is open already: its draft may not have been there. */
  async function edit(selector: string) {
    setEditing(selector)
    if (await catalogue.openDraft(selector)) return
    // The person may have chosen another agent during the wait. If b was opened while a was
    // loading, the failure of a leaves b open; only a choice that still stands is taken back.
    setEditing((current) => (current === selector ? null : current))
  }

  return (
    <AgentsPane
      catalogue={catalogue}
      editing={editing}
      onEdit={(selector) => void edit(selector)}
      runsButton={runs.button}
      showsRuns={runs.panel !== null}
    >
      {runs.panel}
      <AgentWorkbench
        isHidden={runs.panel !== null}
        builder={<AgentBuilderPanel builder={builder} names={names} />}
      >
        <AgentDrafts
          {...{ connection, catalogue, builder, editing }}
          connectorName={names.connector}
          onEdit={(selector) => void edit(selector)}
          onClose={() => setEditing(null)}
        />
      </AgentWorkbench>
    </AgentsPane>
  )
}
