/*
 * Shows the side list of workflows as selectable cards, with a note and a Create button when there
 * are none and a Refresh button at the end. It holds no state: the page passes in the data, the
 * selection and the busy and failed flags, and gets clicks back through the callbacks. The failed
 * flag only hides the loading and empty notes here; the page itself shows the error.
 */
import { Workflow as WorkflowIcon } from 'lucide-react'
import { EmptyNote } from '@renderer/kit/controls/EmptyNote'
import { Button } from '@renderer/kit/controls/Button'
import { ListItemCard } from '@renderer/kit/controls/ListItemCard'
import { StatusPill } from '@renderer/kit/controls/StatusPill'
import { plainWords } from '@renderer/kit/lib/plainWords'
import type { Workflow } from '@renderer/services/loomwell/workflows/workflow'
import { issueSummary, LEGACY_STATUS } from './wording'

interface LegacyWorkflowListProps {
  /** Null until they have been read. */
  workflows: readonly Workflow[] | null
  selectedId: string | null
  isBusy: boolean
  hasFailed: boolean
  onSelect(id: string): void
  onCreate(): void
  onRefresh(): void
}

export function LegacyWorkflowList(props: LegacyWorkflowListProps) {
  const { workflows, selectedId, isBusy, hasFailed, onSelect, onCreate, onRefresh } = props
  // A first read that failed leaves this blank, so no loading text stands beside the page's error.
  // Past this line there is an array, possibly empty.
  if (!workflows) return hasFailed ? null : <p className="legacy-note">Loading Workflows…</p>
  return (
    <>
      {workflows.length === 0 && !hasFailed && (
        <EmptyNote isInList icon={<WorkflowIcon />} title={<h2>No Workflows yet</h2>}>
          <p>Start with a Schedule Trigger and an Agent Node.</p>
          <Button waiting={isBusy} onClick={onCreate}>
            Create Workflow
          </Button>
        </EmptyNote>
      )}
      {workflows.map((workflow) => (
        <ListItemCard
          key={workflow.id}
          selected={workflow.id === selectedId}
          onSelect={() => onSelect(workflow.id)}
        >
          <b>{workflow.title}</b>
          <span>
            <StatusPill tone={workflow.status === 'live' ? 'good' : 'neutral'}>
              {plainWords(workflow.status, LEGACY_STATUS)}
            </StatusPill>
            {versionOf(workflow)}Draft · {issueSummary(workflow.validation.issues ?? [])}
          </span>
        </ListItemCard>
      ))}
      <Button variant="ghost" className="legacy-refresh" waiting={isBusy} onClick={onRefresh}>
        Refresh
      </Button>
    </>
  )
}

/**
 * No version, null or 0 gives an empty string; version 3 gives "v3 · ", so the card reads "v3 ·
 * Draft · …".
 */
const versionOf = ({ active_version_number: version }: Workflow) =>
  version ? `v${version} · ` : ''
