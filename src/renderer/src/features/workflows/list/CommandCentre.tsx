/*
 * Shows the page with the workflow list, its summary figures and the flow log. The filters from
 * useCentreFilters drive useCentre, which polls the deployment and gives back merged pages with a
 * summary. The page filters that answer once more by status and title before listing it. Creating
 * a workflow runs beside this through useNewWorkflow, and its error takes the place of a reading
 * error in the one feedback line.
 */
import { RefreshCw } from 'lucide-react'
import { type RefObject, useRef, useState } from 'react'
import {
  onceEach,
  QuietSearch,
  readPages,
  WORKFLOW_STATUS,
  WorkflowFeedback,
  WorkflowFlowLog,
  workflowPath,
} from '@renderer/features/workflowRuns'
import { EmptyNote } from '@renderer/kit/controls/EmptyNote'
import { Button } from '@renderer/kit/controls/Button'
import { PanelTool } from '@renderer/kit/controls/PanelTool'
import { Select } from '@renderer/kit/controls/Select'
import { Tabs } from '@renderer/kit/controls/Tabs'
import { textFinder } from '@renderer/kit/lib/plainLetters'
import { useKeptScroll } from '@renderer/kit/pages/keepScroll'
import { useNavigate } from '@renderer/kit/router/Router'
import { createIntentKeys } from '@renderer/services/saving/intentKeys'
import { formatLoomwellError } from '@renderer/services/loomwell/transport'
import type { WorkflowWorkspaceApi } from '@renderer/services/loomwell/workflows/workspaceApi'
import { useDeploymentSaving } from '@renderer/services/saving/useDeploymentSaving'
import { useResource } from '@renderer/services/reading/useResource'
import './CommandCentre.css'
import { useCentreFilters } from './useCentreFilters'
import { WorkflowList } from './WorkflowList'

/**
 * In milliseconds. A poll reads as many pages as are open, not just the first.
 */
const POLL_MS = 2000
const VIEWS = [
  { value: 'workflows', label: 'Workflows' },
  { value: 'log', label: 'Flow Log' },
] as const
/**
 * "all" is no status of a workflow, so the filter on the page tests for it separately.
 */
const STATUSES = [
  { value: 'all', label: 'All workflows' },
  ...Object.entries(WORKFLOW_STATUS).map(([value, label]) => ({ value, label })),
]
/**
 * The first of each pair is a field of the summary, so a figure added here also needs a zero in
 * the fallback summary of useCentre.
 */
const FIGURES = [
  ['total', 'Workflows'],
  ['active', 'Active'],
  ['running', 'Running now'],
  ['needs_attention', 'Needs attention'],
] as const

/** All workflows, and all of their runs. */
export function CommandCentre({ api }: { api: WorkflowWorkspaceApi }) {
  const filters = useCentreFilters()
  const { search, status, pages, view } = filters
  // What is typed is part of the question, so a changed search, status or page count asks the
  // deployment anew.
  const { data, error, loading, refresh, isAnswered } = useCentre(api, { search, status, pages })
  const page = useRef<HTMLDivElement>(null)
  // The view is part of the name, which gives the list and the log a scroll position each.
  useKeptScroll(page, `Workflows ${view}`)
  const creation = useNewWorkflow(api, page)
  // Held as state and not as a ref, so that the page renders again once the element exists and the
  // log receives it instead of null.
  const [toolsHost, setToolsHost] = useState<HTMLElement | null>(null)

  // Until the new answer is there, this narrows the items at hand. Titles alone are searched, so a
  // workflow the deployment found by something else is left out here.
  const isWanted = textFinder(search)
  // The deployment may know more of a workflow than its title, and answer late.
  const shown = (data?.items ?? []).filter(
    ({ workflow }) => (status === 'all' || workflow.status === status) && isWanted(workflow.title),
  )
  // The creation error goes first because it would otherwise keep covering the result of the new
  // read. Only the reading is repeated; the creation is not.
  function retry() {
    creation.setError('')
    void refresh()
  }

  return (
    <div ref={page} className="workflow-centre" role="region" aria-label="Workflow command centre">
      <div className="workflow-centre-column">
        <header>
          <div>
            <h1>Workflows</h1>
            <p>Your automations, from first trigger to final result.</p>
          </div>
          <Button variant="primary" loading={creation.isSaving} onClick={creation.create}>
            New workflow
          </Button>
        </header>
        <WorkflowFeedback
          error={creation.error || (error ? formatLoomwellError(error) : '')}
          loading={loading}
          tone={creation.error ? 'danger' : undefined}
          stale={!creation.error && data !== null && error !== null}
          retry={retry}
        />
        {data && (
          <dl className="workflow-summary" aria-label="Workflow summary">
            {FIGURES.map(([figure, label]) => (
              <div key={figure}>
                <dt>{label}</dt>
                <dd>{data.summary[figure]}</dd>
              </div>
            ))}
          </dl>
        )}
        <Tabs
          label="Workflow workspace views"
          items={VIEWS}
          value={view}
          onChange={filters.show}
          actions={
            <>
              <div ref={setToolsHost} className="workflow-centre-tools" />
              {view === 'workflows' && (
                <div className="workflow-list-tools">
                  <QuietSearch
                    label="Search workflows"
                    placeholder="Search workflows…"
                    value={search}
                    onChange={(text) => filters.set({ search: text })}
                  />
                  <Select
                    aria-label="Workflow status"
                    appearance="plain"
                    value={status}
                    options={STATUSES}
                    onChange={(next) => filters.set({ status: next })}
                  />
                </div>
              )}
              <PanelTool
                label="Refresh command centre"
                tooltip="Refresh"
                onClick={() => void refresh()}
              >
                <RefreshCw />
              </PanelTool>
            </>
          }
        >
          {view === 'log' ? (
            <WorkflowFlowLog
              api={api}
              workflows={data?.items.map(({ workflow }) => workflow)}
              toolsHost={toolsHost}
            />
          ) : (
            <>
              {shown.length > 0 && <WorkflowList items={shown} back={filters.back} />}
              {data && isAnswered && shown.length === 0 && (
                <NoWorkflows
                  isFiltered={data.summary.total > 0}
                  onClear={filters.clear}
                  creation={creation}
                />
              )}
              {data?.hasMore && (
                <Button onClick={() => filters.set({ pages: pages + 1 })}>
                  Load more workflows
                </Button>
              )}
              {shown.length > 0 && (
                <p className="workflow-centre-note">
                  Active enables configured triggers. Executions keep the version they started with,
                  even while you edit.
                </p>
              )}
            </>
          )}
        </Tabs>
      </div>
    </div>
  )
}

interface CentreQuery {
  search: string
  status: string
  pages: number
}

/**
 * Reads the first pages of the list as one answer. It notes which question the answer belongs to,
 * so that the page can tell an empty result from one still on its way.
 */
function useCentre(api: WorkflowWorkspaceApi, { search, status, pages }: CentreQuery) {
  // One text for the whole question, such as ["mail","active",2]. It serves as the revision, as
  // part of the remembered name and as the mark on the answer. If the search goes from "ma" to
  // "mail" while the data is still marked with "ma", isAnswered is false and the note about no
  // workflows stays away.
  const asked = JSON.stringify([search, status, pages])
  const centre = useResource(
    async (signal) => {
      // Pages are read with a cursor from the one before, and the list may shift in between. A
      // workflow that turns up on two pages is therefore kept once, by its id.
      const read = await readPages(pages, (before) =>
        api.centre({ before, search, status }, signal),
      )
      // The last page decides on the summary and on whether more can be loaded, because its cursor
      // is the one that leads on. If no page was read, the figures are zero and there is no more.
      const last = read.at(-1)
      return {
        asked,
        items: onceEach(
          read.flatMap(({ items }) => items),
          ({ workflow }) => workflow.id,
        ),
        summary: last?.summary ?? { total: 0, active: 0, running: 0, needs_attention: 0 },
        hasMore: Boolean(last?.next_cursor),
      }
    },
    { revision: asked, remembered: `workflows ${asked}`, pollMs: POLL_MS },
  )
  /** What is missing in the answer before may still be there. */
  return { ...centre, isAnswered: centre.data?.asked === asked }
}

/**
 * Taken from the hook itself, so that the empty note gets the same saving state and create action
 * as the button in the header.
 */
type Creation = ReturnType<typeof useNewWorkflow>

/** Makes a workflow and opens it, unless somebody has gone elsewhere meanwhile. */
function useNewWorkflow(api: WorkflowWorkspaceApi, page: RefObject<HTMLElement | null>) {
  const navigate = useNavigate()
  // The save function stays in here. What else the saving state offers, such as isSaving, error
  // and setError, goes on to the page.
  const { save, ...saving } = useDeploymentSaving('New workflow', { done: '' })
  // Made once by the first render and kept, so that later attempts from this page share the same
  // keys.
  const [keys] = useState(() => createIntentKeys())

  async function create() {
    // The id is carried out of the callback in this variable, since the result of save is only
    // used to tell whether the creation went through.
    let id = ''
    const isCreated = await save(async () => {
      ;({ id } = await keys.send('create', api.create))
    })
    // React sets the ref to null when the page is taken down. A creation that ends after that
    // leaves people where they are.
    if (isCreated && page.current) navigate(workflowPath(id))
  }
  return { ...saving, create: () => void create() }
}

interface NoWorkflowsProps {
  /**
   * Set when the summary counts workflows although none is shown. With a total of 3 and an empty
   * list the filters are to blame, and clearing them is offered; with a total of 0 it is creating
   * one.
   */
  isFiltered: boolean
  onClear(): void
  creation: Creation
}

const NoWorkflows = ({ isFiltered, onClear, creation }: NoWorkflowsProps) =>
  isFiltered ? (
    <EmptyNote isInList title={<b>No matching workflows</b>}>
      <p>Try another search or clear your filters.</p>
      <Button onClick={onClear}>Clear filters</Button>
    </EmptyNote>
  ) : (
    <EmptyNote isInList title={<b>No workflows yet</b>}>
      <p>Build an automation, activate it, then run it.</p>
      <Button variant="primary" waiting={creation.isSaving} onClick={creation.create}>
        Create workflow
      </Button>
    </EmptyNote>
  )
