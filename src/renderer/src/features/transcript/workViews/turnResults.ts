import type { FileChange } from '../activities/fileChange'
import { collectDocActivity, collectSheetActivity } from '../activities/googleCollections'
import type { DocActivity, SheetActivity } from '../activities/googleCollections'
import type { ActivityBubbleRow } from '../activities/rowList'
import type { GoogleWorkspaceLink } from '../googleFiles/googleLinks'
import type { TurnWorkHistory, WorkflowOutput } from '../turnWork/records'
import { isTurnResult, workRows } from './workRows'

/** What a turn has left behind, which is shown below its answer. */
export interface TurnResults {
  fileChanges: readonly FileChange[]
  workflowOutputs: readonly WorkflowOutput[]
  spreadsheets: readonly SheetActivity[]
  documents: readonly DocActivity[]
  /** The files that the answer links to on lines of their own. */
  googleLinks: readonly GoogleWorkspaceLink[]
  /** Confirmed calendar changes, answered invitations, notifications. */
  rows: readonly ActivityBubbleRow[]
}

export const NO_RESULTS: TurnResults = {
  fileChanges: [],
  workflowOutputs: [],
  spreadsheets: [],
  documents: [],
  googleLinks: [],
  rows: [],
}

const comparisonOf = ({ comparisonRef: reference }: FileChange): string | undefined =>
  reference && `${reference.node_id}:${reference.after_revision}`

const targetOf = ({ action, destinationPath, path }: FileChange): string =>
  `${action}:${destinationPath ?? path}`

/** The work's own changes, and those that only the message tells of. */
function mergeChanges(work: readonly FileChange[], message: readonly FileChange[]) {
  const comparisons = new Set(work.map(comparisonOf))
  const targets = new Set(work.map(targetOf))
  const isMissing = (change: FileChange) => {
    const comparison = comparisonOf(change)
    return comparison ? !comparisons.has(comparison) : !targets.has(targetOf(change))
  }
  return [...work, ...message.filter(isMissing)]
}

/** The results of a turn that is over. */
export function turnResults(
  { presentation, items }: TurnWorkHistory,
  messageChanges: readonly FileChange[] = [],
): TurnResults {
  if (!presentation) return { ...NO_RESULTS, fileChanges: messageChanges }
  const { lifecycle, workflowOutputs } = presentation
  const activities = items.flatMap(({ activity }) => activity ?? [])
  // A workflow's source has a card of its own.
  const sources = new Set(
    workflowOutputs.flatMap((output) =>
      output.availability === 'available' ? output.source_path : [],
    ),
  )
  const isOwnFile = ({ path, sourcePath = '', destinationPath = '' }: FileChange) =>
    ![path, sourcePath, destinationPath].some((place) => sources.has(place))
  return {
    fileChanges: mergeChanges(
      items.flatMap(({ fileChanges }) => fileChanges ?? []).filter(isOwnFile),
      messageChanges.filter(isOwnFile),
    ),
    workflowOutputs,
    spreadsheets: [...collectSheetActivity(activities).values()],
    documents: [...collectDocActivity(activities).values()],
    googleLinks: [],
    rows: activities
      .filter((activity) => isTurnResult(activity, lifecycle))
      .flatMap((activity) => workRows(activity)),
  }
}
