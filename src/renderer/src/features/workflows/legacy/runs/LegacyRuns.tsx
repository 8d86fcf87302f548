/*
 * Lists a workflow's runs page by page and shows the opened one with its trace below. Two reads
 * run side by side: the list, which grows with the page count, and the opened run, which depends
 * on openId. The cards merge both, so a linked run appears even when the pages read so far lack
 * it. The refresh made here renews both and is also handed to the opened run.
 */
import { useState } from 'react'
import { onceEach, readPages } from '@renderer/features/workflowRuns'
import { Button } from '@renderer/kit/controls/Button'
import { ListItemCard } from '@renderer/kit/controls/ListItemCard'
import { ReadFailure } from '@renderer/kit/controls/ReadFailure'
import { dateAndTime } from '@renderer/kit/lib/dateAndTime'
import { formatLoomwellError } from '@renderer/services/loomwell/transport'
import type { OlderWorkflowApi } from '@renderer/services/loomwell/workflows/olderApi'
import type { WorkflowRun } from '@renderer/services/loomwell/workflows/runRecords'
import { useResource } from '@renderer/services/reading/useResource'
import { wordRunFailure } from '../wording'
import './LegacyRuns.css'
import { OpenLegacyRun } from './OpenLegacyRun'
import { readRun } from './readRun'

interface LegacyRunsProps {
  api: OlderWorkflowApi
  workflowId: string
  /** Open at first, however old it is. */
  linkedRunId?: string
}

/** The runs of one workflow, and what has happened in one of them. */
export function LegacyRuns({ api, workflowId, linkedRunId }: LegacyRunsProps) {
  // Older Runs adds one; the number tells readPages how far to go and also serves as the list's
  // revision.
  const [pages, setPages] = useState(1)
  const list = useResource(
    (signal) => readPages(pages, (before) => api.runs({ workflowId, before }, signal)),
    { key: workflowId, revision: pages },
  )
  // The link sets only the initial value; a later change of linkedRunId leaves the open run as it
  // is.
  const [openId, setOpenId] = useState(linkedRunId ?? null)
  const opened = useResource(
    openId ? (signal: AbortSignal) => readRun(api, workflowId, openId, signal) : null,
    { key: openId },
  )
  const listed = list.data?.flatMap(({ runs }) => runs) ?? []
  const open = opened.data?.run
  // An opened run missing from the list goes in front: [r3, r2] with r1 open becomes [r1, r3, r2].
  // One that is listed is added as a second copy, so onceEach has to leave one per id, as ids are
  // the keys of the cards.
  const isListed = listed.some(({ id }) => id === open?.id)
  // The opened one is known best, and may be older than all in the list.
  const runs = onceEach(
    open ? (isListed ? [...listed, open] : [open, ...listed]) : listed,
    ({ id }) => id,
  )
  // One message at most: a failure of the opened run hides one of the list.
  const error = opened.error
    ? wordRunFailure(opened.error)
    : list.error
      ? formatLoomwellError(list.error)
      : ''

  async function refresh() {
    // Resolves when both reads have, so a caller that awaits it goes on with neither still under
    // way.
    await Promise.all([list.refresh(), opened.refresh()])
  }
  return (
    <section className="legacy-runs" aria-label="Workflow Runs">
      <header>
        <h3>Runs</h3>
        <Button
          variant="ghost"
          aria-label="Refresh Workflow Runs"
          waiting={list.refreshing || opened.refreshing}
          onClick={() => void refresh()}
        >
          Refresh
        </Button>
      </header>
      {error && <ReadFailure text={error} onRetry={() => void refresh()} />}
      <div className="legacy-run-list">
        {list.loading && <p className="legacy-note">Loading runs…</p>}
        {list.data && runs.length === 0 && !error && (
          <p className="legacy-note">No Workflow Runs yet.</p>
        )}
        {runs.map((run) => (
          <RunEntry
            key={run.id}
            run={run}
            isOpen={run.id === openId}
            onOpen={() => (run.id === openId ? void opened.refresh() : setOpenId(run.id))}
          />
        ))}
        {list.data?.at(-1)?.next_cursor && (
          <Button waiting={list.refreshing} onClick={() => setPages(pages + 1)}>
            Older Runs
          </Button>
        )}
      </div>
      {opened.loading && <p className="legacy-note">Loading the run…</p>}
      {opened.data && (
        <OpenLegacyRun key={opened.data.run.id} api={api} {...opened.data} refresh={refresh} />
      )}
    </section>
  )
}

interface RunEntryProps {
  run: WorkflowRun
  isOpen: boolean
  /**
   * For the entry already open this reads the run again; for another it switches to that run.
   */
  onOpen(): void
}

const RunEntry = ({ run, isOpen, onOpen }: RunEntryProps) => (
  <ListItemCard selected={isOpen} onSelect={onOpen}>
    <b>{run.status.replaceAll('_', ' ')}</b>
    <span>
      {run.accepted_at && dateAndTime.format(new Date(run.accepted_at))} ·{' '}
      {run.current_node_id || 'No active node'}
    </span>
  </ListItemCard>
)
