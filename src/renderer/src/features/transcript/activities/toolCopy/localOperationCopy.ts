/*
 * Words operations on the user's computer, once for their row and once for the turn's progress
 * line. `localOperationCopy` chooses the wording: a command's own words first, then the general
 * message for the state, then the verbs of the file tool. The row may afterwards be reworded for a
 * late receipt, which the progress line does not show.
 */
import { lastLocalSegment } from '@shared/text/pathSegments'
import type { LiveActivity, LocalOperationState } from '../liveActivity'
import { STATE_MESSAGES } from '../localOperations'
import type { ToolCallActivityCopy } from './toolActivityCopy'

interface OperationWording {
  prefix?: string
  label: string
  /** What the turn's progress line says. */
  progress: string
  emphasis?: true
}

/**
 * The progress line names the state alone; the target appears only in the row.
 */
const stated = (state: string, label: string): OperationWording => ({
  prefix: state,
  label,
  progress: state,
})

const emphasised = (label: string): OperationWording => ({ label, progress: label, emphasis: true })

/** States for which a command has words of its own. */
const COMMAND_STATES: Readonly<Partial<Record<LocalOperationState, OperationWording>>> = {
  running: emphasised('Running Command'),
  succeeded: emphasised('Ran Command'),
  failed: emphasised('Command Failed'),
  not_run: emphasised('Command Not Run'),
  uncertain: { label: 'Command Outcome Uncertain', progress: 'Command outcome uncertain' },
}

interface FileVerbs {
  running: string
  progress: string
  succeeded: string
}

/**
 * Also the wording for a tool that is not in `FILE_VERBS`.
 */
const DOWNLOAD: FileVerbs = {
  running: 'Downloading to computer',
  progress: 'Downloading to computer',
  succeeded: 'Downloaded to computer',
}

const FILE_VERBS: ReadonlyMap<string | undefined, FileVerbs> = new Map(
  Object.entries({
    localRead: { running: 'Reading', progress: 'Reading file', succeeded: 'Read' },
    localWrite: { running: 'Creating', progress: 'Creating file', succeeded: 'Created' },
    localEdit: { running: 'Editing', progress: 'Editing file', succeeded: 'Edited' },
    localDelete: { running: 'Deleting', progress: 'Deleting file', succeeded: 'Deleted' },
    localCopyToSpace: {
      running: 'Copying to Loomwell',
      progress: 'Copying to Loomwell',
      succeeded: 'Copied to Loomwell',
    },
    localCopyToLocal: DOWNLOAD,
  }),
)

function targetOf({ tool, filename, path, destinationPath }: LiveActivity): string {
  // A blank filename falls back to the last part of the path, and then to "file", so the label is
  // never empty.
  const name = filename?.trim() || lastLocalSegment(path ?? '') || 'file'
  const destination = destinationPath?.trim()
  if (!destination) return name
  if (tool === 'localCopyToSpace') return `${name} → ${destination}`
  // A download shows only where the file went, while a copy to the space shows both ends; for
  // other tools a destination is ignored.
  return tool === 'localCopyToLocal' ? destination : name
}

function fileWording(activity: LiveActivity): OperationWording {
  const label = targetOf(activity)
  const verbs = FILE_VERBS.get(activity.tool) ?? DOWNLOAD
  switch (activity.localOperationState) {
    case 'running':
      return { prefix: verbs.running, label, progress: verbs.progress }
    case 'succeeded':
      return { prefix: verbs.succeeded, label, progress: `${verbs.succeeded} ${label}` }
    // Reached for each remaining state that `STATE_MESSAGES` has no text for, not only for a
    // failure.
    default:
      return { prefix: 'Failed', label, progress: `Failed ${label}` }
  }
}

/** The wording of one operation in a folder on the user's computer. */
function localOperationCopy(activity: LiveActivity): OperationWording {
  // An operation without a state is worded as a cancelled one.
  const state = activity.localOperationState ?? 'cancelled'
  const isCommand = activity.tool === 'localRunCommand'
  // Asked before `STATE_MESSAGES`, so an uncertain command keeps its own words. States missing
  // from the table, such as `expired`, go on to the general message.
  const command = isCommand && COMMAND_STATES[state]
  if (command) return command
  const message = STATE_MESSAGES[state]
  return message
    ? stated(message, isCommand ? 'Command' : targetOf(activity))
    : fileWording(activity)
}

function lateWording({
  prefix,
  label,
}: OperationWording): Pick<OperationWording, 'prefix' | 'label'> {
  // The old prefix moves into the label, because "Confirmed later" takes its place: "Created" and
  // "notes.md" become "Created notes.md". Wordings without a prefix keep their label alone.
  const outcome = prefix ? `${prefix} ${label}` : label
  return { prefix: 'Confirmed later', label: `${outcome} (Agent may not have seen this result)` }
}

export function localOperationActivityRow(activity: LiveActivity): ToolCallActivityCopy {
  const wording = localOperationCopy(activity)
  const { prefix, label } = activity.lateReceipt ? lateWording(wording) : wording
  // Taken from the first wording, since `lateWording` returns only prefix and label; a late
  // command stays emphasised.
  const { emphasis } = wording
  return { iconKey: 'computer', prefix, label, emphasis, command: activity.command }
}

/**
 * The state is checked first, because `localOperationCopy` would otherwise report a missing one as
 * cancelled.
 */
export const localOperationProgressLabel = (activity: LiveActivity): string | undefined =>
  activity.localOperationState && localOperationCopy(activity).progress
