/*
 * Joins the workflow list with the detail of the one selected, and holds the state both need:
 * selected id, open panel, refresh count and the keys for creating. Selection comes from three
 * places: a click on a card, a newly created workflow, and the run named by the run_id parameter,
 * which opens the runs panel instead of the builder. Each change to the list data is checked
 * during render, so that a selection gone from it is dropped. Errors of linking and saving share
 * one dismissible message, which takes precedence over a failed list read.
 */
import { Plus } from 'lucide-react'
import { useMemo, useState } from 'react'
import { Button } from '@renderer/kit/controls/Button'
import { FormMessage } from '@renderer/kit/controls/FormMessage'
import { IconButton } from '@renderer/kit/controls/IconButton'
import { ReadFailure } from '@renderer/kit/controls/ReadFailure'
import { ListAndDetail } from '@renderer/kit/pages/ListAndDetail'
import { WaitingCard } from '@renderer/kit/pages/WaitingCard'
import { useSearchParams } from '@renderer/kit/router/Router'
import { createIntentKeys } from '@renderer/services/saving/intentKeys'
import { createOlderWorkflowApi } from '@renderer/services/loomwell/workflows/olderApi'
import type { Connection } from '@renderer/services/session/connection'
import { useDeploymentSaving } from '@renderer/services/saving/useDeploymentSaving'
import { useResource } from '@renderer/services/reading/useResource'
import { LegacyWorkflow, type LegacyPanel } from './LegacyWorkflow'
import './LegacyWorkflows.css'
import { LegacyWorkflowList } from './LegacyWorkflowList'
import { useLinkedRun } from './useLinkedRun'
import { wordLegacyFailure } from './wording'

/** All about the workflows of a deployment that has no command centre yet. */
export function LegacyWorkflowsPage({ connection }: { connection: Connection }) {
  const [params] = useSearchParams()
  const api = useMemo(() => createOlderWorkflowApi(connection.transport), [connection])
  const list = useResource(api.list)
  const [selectedId, setSelectedId] = useState<string | null>(null)
  const [panel, setPanel] = useState<LegacyPanel>('builder')
  // The function is handed over uncalled, so React runs it for the first render and the same keys
  // last as long as the page.
  const [keys] = useState(createIntentKeys)
  const { save, isSaving, error, setError } = useDeploymentSaving('Workflow', {
    failure: wordLegacyFailure,
  })
  const link = useLinkedRun(api, params.get('run_id'), (run) => {
    setSelectedId(run.workflow_id)
    setPanel('runs')
  })
  const workflows = list.data
  const [refreshes, setRefreshes] = useState(0)
  // A workflow that somebody has deleted elsewhere is closed with its entry.
  const [before, setBefore] = useState(workflows)
  // Setting state during render makes React render again at once, before the children see the old
  // selection. Storing the new list in before is what ends the repetition.
  if (workflows !== before) {
    const isIn = (all: typeof workflows) => all?.some(({ id }) => id === selectedId) ?? false
    setBefore(workflows)
    // Both checks matter. With "b" selected, a change from [a, b] to [a] closes it, but a workflow
    // just created or reached by a link may not be in either list yet, and stays open.
    if (isIn(before) && !isIn(workflows)) setSelectedId(null)
  }
  const loadError = list.error ? wordLegacyFailure(list.error) : ''
  const actionError = link.error || error

  function select(id: string) {
    setError('')
    link.clearError()
    // Clicking the open workflow clears errors but keeps its panel and the intent keys.
    if (id === selectedId) return
    // It may be the one whose answer was lost.
    keys.settle()
    setSelectedId(id)
    setPanel('builder')
  }
  const create = () =>
    void save(
      async () => {
        const workflow = await keys.send('create', api.create)
        // Reached only when the creation succeeded; selecting goes first, without waiting for the
        // list to contain the new id.
        select(workflow.id)
        void list.refresh()
      },
      { done: 'Workflow created.' },
    )
  function refresh() {
    // The open workflow gets this count as a prop, because list.refresh concerns only the list.
    setRefreshes(refreshes + 1)
    void list.refresh()
  }

  return (
    <ListAndDetail
      className="legacy-workflows"
      title="Workflows"
      tools={
        <IconButton
          variant="borderless"
          size="sm"
          aria-label="New Workflow"
          title="New Workflow"
          waiting={isSaving}
          onClick={create}
        >
          <Plus />
        </IconButton>
      }
      listStart={
        actionError ? (
          <div className="legacy-error" role="alert">
            <FormMessage>{actionError}</FormMessage>
            <Button
              aria-label="Dismiss error"
              onClick={() => {
                // The message shows link.error or else error, so clearing one alone could uncover
                // the other.
                setError('')
                link.clearError()
              }}
            >
              Dismiss
            </Button>
          </div>
        ) : (
          loadError && <ReadFailure text={loadError} onRetry={refresh} />
        )
      }
      onReturn={selectedId !== null && (() => setSelectedId(null))}
      detailLabel="Workflow"
      detail={
        selectedId ? (
          <LegacyWorkflow
            key={selectedId}
            api={api}
            id={selectedId}
            known={workflows?.find(({ id }) => id === selectedId)}
            refreshes={refreshes}
            panel={panel}
            linkedRunId={link.run?.workflow_id === selectedId ? link.run.id : undefined}
            onPanel={setPanel}
            onChanged={() => void list.refresh()}
          />
        ) : (
          link.isLoading && <WaitingCard />
        )
      }
      empty={{
        title: 'Select or create a Workflow',
        text: 'Drafts belong to your account. Publish to run the Workflow on its Schedule Trigger.',
      }}
    >
      <LegacyWorkflowList
        workflows={workflows}
        selectedId={selectedId}
        isBusy={isSaving}
        hasFailed={Boolean(list.error)}
        onSelect={select}
        onCreate={create}
        onRefresh={refresh}
      />
    </ListAndDetail>
  )
}
