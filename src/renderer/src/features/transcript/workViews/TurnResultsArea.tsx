/*
 * Shows the results of a turn in one labelled region: file changes, workflow outputs, Google files
 * and links, then the remaining rows. The caller's actions are spread onto the file and workflow
 * cards, while the data comes from the results alone.
 */
import type { ComponentProps } from 'react'
import { GoogleWorkspaceCards } from '../googleFiles/GoogleWorkspaceCards'
import { FileChangeDetails } from '../messages/results/FileChangeDetails'
import { WorkflowOutputCard } from '../messages/results/WorkflowOutputCard'
import { workflowOutputKey } from '../turnWork/workflowOutputs'
import { ActivityList } from './ActivityList'
import type { TurnResults } from './turnResults'

/** What can be done with the results of a turn. Whatever nobody takes care of is not offered. */
export interface ResultActions {
  /**
   * Leaves out the prop that is filled from the results, so a caller cannot replace the data
   * through the actions.
   */
  fileActions?: Omit<ComponentProps<typeof FileChangeDetails>, 'changes'>
  workflowActions?: Omit<ComponentProps<typeof WorkflowOutputCard>, 'output'>
}

/** What a turn left behind, below its answer. */
export function TurnResultsArea({
  results,
  fileActions,
  workflowActions,
}: ResultActions & { results: TurnResults }) {
  const { fileChanges, workflowOutputs, rows, spreadsheets, documents, googleLinks } = results
  // Looks at each field by its length, so a list added to the results counts here too; without
  // this, a turn without results would leave an empty region.
  if (Object.values(results).every(({ length }) => length === 0)) return null
  return (
    <div className="turn-results" role="region" aria-label="Agent activity results">
      {fileChanges.length > 0 && <FileChangeDetails changes={fileChanges} {...fileActions} />}
      {workflowOutputs.map((output) => (
        <WorkflowOutputCard key={workflowOutputKey(output)} output={output} {...workflowActions} />
      ))}
      <GoogleWorkspaceCards {...{ spreadsheets, documents }} links={googleLinks} />
      <ActivityList rows={rows} variant="live" />
    </div>
  )
}
