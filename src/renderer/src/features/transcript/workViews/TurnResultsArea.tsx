import type { ComponentProps } from 'react'
import { FileChangeDetails } from '../messages/results/FileChangeDetails'
import { ActivityList } from './ActivityList'
import type { TurnResults } from './turnResults'

/** What can be done with the results of a turn. Without an action, its control is missing or disabled. */
export interface ResultActions {
  fileChanges?: Omit<ComponentProps<typeof FileChangeDetails>, 'changes'>
}

interface TurnResultsAreaProps extends ResultActions {
  results: TurnResults
}

/** What a turn left behind, below its answer. */
export function TurnResultsArea({ results, fileChanges }: TurnResultsAreaProps) {
  const { rows, fileChanges: changes } = results
  if (rows.length === 0 && changes.length === 0) return null
  return (
    <div className="turn-results" role="region" aria-label="Agent activity results">
      {changes.length > 0 && <FileChangeDetails changes={changes} {...fileChanges} />}
      <ActivityList rows={rows} variant="live" />
    </div>
  )
}
