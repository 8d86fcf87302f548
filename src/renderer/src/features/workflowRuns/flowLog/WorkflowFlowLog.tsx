/*
 * Lists runs as a table under a search field and a status filter. Search, status and page count
 * come from useListQuery, which keeps them in the address; together they are the revision under
 * which the pages are read anew from the newest run on. Loading older runs only raises the page
 * count. The answer carries the query it was read for, so rows of an earlier query can stay on
 * screen while an empty list is announced for the current query alone.
 */
import type { ReactNode } from 'react'
import { createPortal } from 'react-dom'
import { EmptyNote } from '@renderer/kit/controls/EmptyNote'
import { Button } from '@renderer/kit/controls/Button'
import { Select } from '@renderer/kit/controls/Select'
import { dateAndTime } from '@renderer/kit/lib/dateAndTime'
import { Link } from '@renderer/kit/router/Router'
import type { WorkflowRun } from '@renderer/services/loomwell/workflows/runRecords'
import type { Workflow } from '@renderer/services/loomwell/workflows/workflow'
import type { WorkflowWorkspaceApi } from '@renderer/services/loomwell/workflows/workspaceApi'
import { formatLoomwellError } from '@renderer/services/loomwell/transport'
import { useResource } from '@renderer/services/reading/useResource'
import { RunDuration } from '../RunDuration'
import { useSeenRuns } from '../runStarts'
import { RunStatus } from '../RunStatus'
import { RUN_LABEL, runSourceLabel } from '../runWording'
import { WorkflowFeedback } from '../WorkflowFeedback'
import { runPath } from '../workflowPaths'
import { QuietSearch } from './QuietSearch'
import { onceEach, readPages } from './readPages'
import { useListQuery } from './useListQuery'
import './WorkflowFlowLog.css'
import { WorkflowTable } from './WorkflowTable'

const POLL_MS = 2000
/** The list of workflows has the same address. */
const NAMES = { search: 'run_q', status: 'run_status', pages: 'run_pages' }
const COLUMNS = ['Workflow', 'Started', 'Source', 'Status', 'Current node', 'Duration', 'Version']
/**
 * The value 'all' has to match the first status in useListQuery: that one is left out of the
 * address, and isFiltered below takes it for no filter.
 */
const STATUSES = [
  { value: 'all', label: 'All statuses' },
  ...Object.entries(RUN_LABEL).map(([value, label]) => ({ value, label })),
]

interface WorkflowFlowLogProps {
  api: Pick<WorkflowWorkspaceApi, 'runs'>
  /** Without it the runs of all workflows are listed. */
  workflowId?: string
  /** Those whose titles are known: a run keeps the one of its day. */
  workflows?: readonly Pick<Workflow, 'id' | 'title'>[]
  /** Where the search stands; without it, above the list. */
  toolsHost?: HTMLElement | null
  /** The page still says that nobody knows whether a run was started: whoever tries again means that one. */
  isRunUncertain?: boolean
}

/** The runs of one workflow or of all, the newest first. */
export function WorkflowFlowLog(props: WorkflowFlowLogProps) {
  const { api, workflowId, workflows, toolsHost, isRunUncertain } = props
  const { search, status, pages, set, back } = useListQuery(NAMES)
  // One string in place of three values, so that equal queries compare as equal: a search for
  // "mail" with two pages open gives ["mail","all",2].
  const asked = JSON.stringify([search, status, pages])
  const { data, error, loading, refresh } = useResource(
    async (signal) => {
      // Pages are read one after another, since each needs the cursor of the one before. With a
      // count of 3 and no next_cursor on the second page, two requests are made.
      const read = await readPages(pages, (before) =>
        api.runs({ workflowId, before, search, status }, signal),
      )
      // A run that slid from one page to the next between two requests comes twice; onceEach keeps
      // its later record at its first place. Whether there are older runs is known from the last
      // page read alone.
      return {
        asked,
        runs: onceEach(
          read.flatMap(({ runs }) => runs),
          ({ id }) => id,
        ),
        hasOlder: Boolean(read.at(-1)?.next_cursor),
      }
    },
    {
      key: workflowId,
      revision: asked,
      remembered: `runs ${workflowId} ${asked}`,
      pollMs: POLL_MS,
    },
  )
  // The present title of a workflow wins over the one recorded in the run. Without workflows the
  // map is empty, and each row falls back to the recorded title, then to the plain word.
  const titles = new Map(workflows?.map(({ id, title }) => [id, title]))
  const isFiltered = search !== '' || status !== 'all'
  // While it is uncertain whether a run was started, the hook gets no runs, although the table
  // below still shows them.
  useSeenRuns(isRunUncertain ? undefined : data?.runs)
  const tools = (
    <div className="workflow-list-tools">
      <QuietSearch
        label="Search Flow Log"
        placeholder="Search workflows…"
        value={search}
        onChange={(next) => set({ search: next })}
      />
      <Select
        aria-label="Run status"
        appearance="plain"
        value={status}
        options={STATUSES}
        onChange={(next) => set({ status: next })}
      />
    </div>
  )

  // An undefined toolsHost puts the tools above the list, while null draws none: the host is
  // expected but not there yet, and the field would otherwise jump from one place to the other.
  // NoRuns waits until the answer belongs to the present query, or an empty result of the last
  // search would be told of the new one.
  return (
    <section className="flow-log" aria-label="Flow Log">
      <h2 className="visually-hidden">Flow Log</h2>
      {toolsHost === undefined ? tools : toolsHost && createPortal(tools, toolsHost)}
      <WorkflowFeedback
        error={error ? formatLoomwellError(error) : ''}
        loading={loading}
        stale={data !== null}
        retry={() => void refresh()}
      />
      {data && data.runs.length > 0 && (
        <WorkflowTable label="Runs" columns={COLUMNS}>
          {data.runs.map((run) => (
            <RunRow
              key={run.id}
              run={run}
              title={titles.get(run.workflow_id) ?? run.workflow_title ?? 'Workflow'}
              back={back}
            />
          ))}
        </WorkflowTable>
      )}
      {data?.asked === asked && data.runs.length === 0 && (
        <NoRuns {...{ isFiltered, workflowId }} />
      )}
      {data?.hasOlder && <Button onClick={() => set({ pages: pages + 1 })}>Load older runs</Button>}
    </section>
  )
}

interface RunRowProps {
  run: WorkflowRun
  title: string
  back: string
}

/**
 * The address in back includes the query of the list, so that the link to a run carries the
 * search, status and page count it was opened from.
 */
const RunRow = ({ run, title, back }: RunRowProps) => (
  <tr>
    <td>
      <Link to={runPath(run, back)}>{title}</Link>
    </td>
    <td>{run.accepted_at && dateAndTime.format(new Date(run.accepted_at))}</td>
    <td>{runSourceLabel(run.source_kind)}</td>
    <td>
      <RunStatus run={run} />
    </td>
    <td>{run.current_node_id || '—'}</td>
    <td>
      <RunDuration run={run} />
    </td>
    <td>v{run.version_number}</td>
  </tr>
)

function NoRuns({
  isFiltered,
  workflowId,
}: {
  isFiltered: boolean
  workflowId?: string
}): ReactNode {
  // The filter is asked first: an empty answer to a search does not mean that there are no runs.
  if (isFiltered) {
    return (
      <EmptyNote isInList title={<b>No matching runs</b>}>
        Try another search or status.
      </EmptyNote>
    )
  }
  return (
    <EmptyNote isInList title={<b>No runs yet</b>}>
      {workflowId
        ? 'Save this workflow, then use Run to start an execution.'
        : 'Executions will appear here when an active workflow runs.'}
    </EmptyNote>
  )
}
