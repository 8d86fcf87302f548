/*
 * Lays out the agent list beside the detail that the caller passes in, and opens the dialogs for
 * viewing and creating agents. The list, pending changes and errors are read from the stores of
 * the catalogue, and changes go back through its methods. The pane itself remembers only which
 * agent is shown and whether the create dialog is open; which draft is being edited belongs to the
 * caller.
 */
import { Plus } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import { useStore } from 'zustand'
import { ReadFailure } from '@renderer/kit/controls/ReadFailure'
import { Button } from '@renderer/kit/controls/Button'
import { classNames } from '@renderer/kit/controls/classNames'
import { ListAndDetail } from '@renderer/kit/pages/ListAndDetail'
import { failureMessage } from '@renderer/services/loomwell/transport'
import { agentSelector } from '../catalogue/agentRecord'
import type { AgentCatalogue } from '../catalogue/createAgentCatalogue'
import { AgentCatalogList } from './AgentCatalogList'
import { AgentDetailsModal } from './AgentDetailsModal'
import { CreateAgentModal } from './CreateAgentModal'

interface AgentsPaneProps {
  catalogue: AgentCatalogue
  /** The agent whose draft is open. */
  editing: string | null
  onEdit(selector: string): void
  /** Opens the runs of all agents. */
  runsButton: ReactNode
  /** Those cover the list where there is no room for both. */
  showsRuns: boolean
  /** Beside the list. */
  children: ReactNode
}

/** The list of agents, with the dialogs that belong to it. */
export function AgentsPane(props: AgentsPaneProps) {
  const { catalogue, editing, onEdit, runsButton, showsRuns, children } = props
  // Data and error are shown independently, so a failure can stand above a list that was read
  // earlier.
  const { data: agents, error, loading } = useStore(catalogue.agents.store)
  // Both dialogs show this one changeError, which is why the outcome is cleared before either is
  // opened.
  const { changing, isSaving, error: changeError } = useStore(catalogue.store)
  // Holds the selector, not the record, so an open dialog follows the agent as the catalogue
  // updates it.
  const [shown, setShown] = useState<string | null>(null)
  const [isCreating, setIsCreating] = useState(false)
  // Undefined once the agent has left the list; the details dialog then disappears even if shown
  // is still set.
  const shownAgent = agents?.find((agent) => agentSelector(agent) === shown)
  // Undefined until there is a list, so the button checks agents as well before it turns primary.
  const hasDrafts = agents?.some(({ draft }) => draft)

  return (
    <>
      <ListAndDetail
        className={classNames('agents-page', showsRuns && 'takes-turns covers-list')}
        title="Agents"
        tools={
          <Button
            size="xs"
            variant={agents && !hasDrafts && editing === null ? 'primary' : 'ghost'}
            onClick={() => {
              // Otherwise the error of an earlier change, such as a failed switch, would appear in
              // the empty form.
              catalogue.clearOutcome()
              setIsCreating(true)
            }}
          >
            <Plus />
            New Agent
          </Button>
        }
        listStart={
          error && (
            <ReadFailure
              text={failureMessage(error, 'The agents could not be read.')}
              onRetry={() => void catalogue.agents.refresh()}
            />
          )
        }
        detailLabel="Builder and drafts"
        detail={children}
        empty={{ title: '', text: '' }}
      >
        <p className="visually-hidden">Review committed Agents and shape drafts with Builder.</p>
        {agents ? (
          <AgentCatalogList
            {...{ agents, changing }}
            selected={editing ?? shown}
            onSelect={(agent) => {
              catalogue.clearOutcome()
              setShown(agentSelector(agent))
            }}
            onToggle={(agent) =>
              void catalogue.changeState(agentSelector(agent), agent.enabled ? 'disable' : 'enable')
            }
          />
        ) : (
          loading && (
            <p className="agent-catalog-empty" role="status">
              Loading catalog…
            </p>
          )
        )}
        <footer>{runsButton}</footer>
      </ListAndDetail>
      {shown !== null && shownAgent && (
        <AgentDetailsModal
          key={shown}
          agent={shownAgent}
          onClose={() => setShown(null)}
          onEdit={() => {
            // This does not alter shown within the running handler, so the next line still passes
            // the selector.
            setShown(null)
            onEdit(shown)
          }}
          onRestore={() => void catalogue.changeState(shown, 'restore')}
          onDelete={async () => {
            const isGone = await catalogue.remove(shown)
            // After a failure the selection stays, and the dialog can return to its question with
            // the error.
            if (isGone) setShown(null)
            return isGone
          }}
          isChanging={changing.has(shown)}
          error={changeError}
        />
      )}
      {isCreating && (
        <CreateAgentModal
          isSaving={isSaving}
          error={changeError}
          onClose={() => setIsCreating(false)}
          onCreate={async (agent) => {
            const selector = await catalogue.create(agent)
            // A null selector means that nothing was created: no draft is opened, and the dialog
            // is told false. Otherwise the new agent goes straight to editing.
            if (selector !== null) onEdit(selector)
            return selector !== null
          }}
        />
      )}
    </>
  )
}
