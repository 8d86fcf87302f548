/*
 * Lays out workflows as a table, a row each, with the state of the draft, the trigger, the steps
 * and the latest run. The links to a workflow and to its run both carry the back address, so that
 * the way back leads to the same list. Nothing is loaded or kept here; the rows follow from the
 * items alone.
 */
import { counted } from '@shared/text/counted'
import { ChevronRight } from 'lucide-react'
import { workflowNodeTitle, workflowTriggerIntent } from '@renderer/features/workflowGraph'
import {
  runPath,
  RunStatus,
  WORKFLOW_STATUS,
  workflowPath,
  WorkflowTable,
} from '@renderer/features/workflowRuns'
import { dateOnly } from '@renderer/kit/lib/dateAndTime'
import { plainWords } from '@renderer/kit/lib/plainWords'
import { Link } from '@renderer/kit/router/Router'
import { isEndNode } from '@renderer/services/loomwell/workflows/graph'
import type { Workflow } from '@renderer/services/loomwell/workflows/workflow'
import type { CommandCentrePage } from '@renderer/services/loomwell/workflows/workflowRequests'

type CentreItem = CommandCentrePage['items'][number]

/**
 * A row has a sixth cell with an arrow, which has no heading here; hasArrows tells the table about
 * it.
 */
const COLUMNS = ['Workflow', 'Trigger', 'Status', 'Latest run', 'Updated']

/**
 * Issues go before the version. Two issues on a workflow at version 3 show as a count of two, no
 * issues as "Saved version 3", and no issues without a version as "Not activated yet".
 */
function draftState({ active_version_number: version, validation }: Workflow): string {
  const issues = validation.issues?.length ?? 0
  if (issues > 0) return counted(issues, 'draft issue')
  return version ? `Saved version ${version}` : 'Not activated yet'
}

interface WorkflowListProps {
  items: readonly CentreItem[]
  /** Where whoever opens one comes back to. */
  back: string
}

export const WorkflowList = ({ items, back }: WorkflowListProps) => (
  <WorkflowTable label="Workflows" columns={COLUMNS} hasArrows>
    {items.map((item) => (
      <WorkflowRow key={item.workflow.id} {...item} back={back} />
    ))}
  </WorkflowTable>
)

/**
 * The arrow repeats the link of the title, so it is left out of the tab order and keyboard users
 * meet the workflow once. End nodes are left out of the chain of steps, and a missing graph or
 * date leaves its place empty.
 */
function WorkflowRow({ workflow, latest_run: run, back }: CentreItem & { back: string }) {
  const { draft_graph: graph, id, status, title, updated_at } = workflow
  const path = workflowPath(id, { back })
  return (
    <tr className="workflow-row">
      <td>
        <Link to={path}>{title}</Link>
        <span>{draftState(workflow)}</span>
      </td>
      <td>
        {graph && workflowTriggerIntent(graph.trigger)}
        <span>
          {graph?.nodes
            .filter((node) => !isEndNode(node))
            .map(workflowNodeTitle)
            .join(' → ')}
        </span>
      </td>
      <td>{plainWords(status, WORKFLOW_STATUS)}</td>
      <td>
        {run ? (
          <Link to={runPath(run, back)}>
            <RunStatus run={run} />
          </Link>
        ) : (
          'Never run'
        )}
      </td>
      <td>{updated_at && dateOnly.format(Date.parse(updated_at))}</td>
      <td>
        <Link to={path} aria-label={`Open ${title}`} tabIndex={-1}>
          <ChevronRight />
        </Link>
      </td>
    </tr>
  )
}
