/*
 * Shows the outcome of a workflow run: its work history first, then a note if parts of that are
 * missing, the final message, and the files it changed. History and file changes both come from
 * the one history built out of the result, so they agree.
 */
import { useMemo } from 'react'
import { MarkdownMessage, type WikiLinkClick } from '@renderer/features/markdown'
import { FileChangeDetails, TurnWorkChain } from '@renderer/features/transcript'
import type { WorkflowResult } from '@renderer/services/loomwell/workflows/runRecords'
import { workflowResultHistory } from './recordedWork'
import './workflowRuns.css'

interface WorkflowResultMessageProps {
  result: WorkflowResult
  onWikiLinkClick?: WikiLinkClick
}

/** What a run has brought, and how. */
export function WorkflowResultMessage({ result, onWikiLinkClick }: WorkflowResultMessageProps) {
  // Built again only when another result object arrives, so a result must be replaced, not altered
  // in place.
  const history = useMemo(() => workflowResultHistory(result), [result])
  // Items without file changes add nothing, and an empty list leaves out the whole region below.
  const changes = history.items.flatMap(({ fileChanges }) => fileChanges ?? [])
  return (
    <article className="workflow-result" aria-label="Workflow final message">
      <TurnWorkChain history={history} />
      {(result.history_unavailable || result.work_history?.truncated) && (
        <p className="workflow-note">
          Some original work history was not recorded. The final result and confirmed activities
          remain available.
        </p>
      )}
      <MarkdownMessage
        text={result.final_message}
        renderChatBlocks
        onWikiLinkClick={onWikiLinkClick}
      />
      {changes.length > 0 && (
        <div role="region" aria-label="Workflow activity results">
          <FileChangeDetails
            changes={changes}
            onOpen={onWikiLinkClick && (({ path }, event) => onWikiLinkClick(path, event))}
          />
        </div>
      )}
    </article>
  )
}
