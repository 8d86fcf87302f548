/*
 * Rebuilds from a message's stored JSON which files were read, how many, and the activity rows.
 * Input is of unknown shape, so it passes through storedRecords first, and a result with nothing
 * in it is undefined. Reads come either from activities or from tool summaries, and they take a
 * path apart from the rows: a file_read gets no row. Rows are worded and masked one by one, then
 * handed in stored order to appendLiveActivity, which decides what the list keeps.
 */
import { textOf, type JsonRecord } from '@shared/json/records'
import { appendLiveActivity } from './activityList'
import { userFacingActivityMessage } from './activityMessages'
import { docsActivityFields, isDriveSearchTool, sheetActivityFields } from './googleActivity'
import type { LiveActivity, ReadActivity } from './liveActivity'
import { connectorRequestActivity, searchActivityFromPayload } from './parseStreamedActivity'
import { displayFilename } from './readActivities'
import { redactDisplaySecrets } from './secrets'
import { filledList, storedActivityType, storedRecords, storedText } from './storedFields'
import { finiteNumber, trimmedText } from './values'

const isFileRead = (entry: JsonRecord): boolean => trimmedText(entry.type) === 'file_read'

/**
 * The path helps to name the file when no filename is stored: "a/b.md" gives "b.md".
 */
const fileOf = (entry: JsonRecord): Pick<ReadActivity, 'path' | 'filename'> => {
  const path = storedText(entry.path)
  return { path, filename: displayFilename(trimmedText(entry.filename), path) }
}

/**
 * A read keeps the number stored with it, and one without a number stays unnumbered, unlike reads
 * taken from summaries.
 */
export const readActivitiesFromActivities = (
  activities: unknown,
): readonly ReadActivity[] | undefined =>
  filledList(
    storedRecords(activities)
      .filter(isFileRead)
      .map((activity) => ({
        message: redactDisplaySecrets(trimmedText(activity.message) || 'Read file.'),
        count: finiteNumber(activity.count),
        ...fileOf(activity),
        operationId: storedText(activity.operation_id),
      })),
  )

/**
 * Zero becomes undefined, so a message without reads looks the same as one without a list.
 */
export const fileReadCountFromActivities = (activities: unknown): number | undefined =>
  storedRecords(activities).filter(isFileRead).length || undefined

/** Summaries carry no number of their own: a read is numbered by its place among all summaries. */
export const readActivitiesFromToolSummaries = (
  summaries: unknown,
): readonly ReadActivity[] | undefined =>
  filledList(
    storedRecords(summaries).flatMap((summary, index) =>
      isFileRead(summary)
        ? {
            message: redactDisplaySecrets(
              trimmedText(summary.summary) || `read file: ${index + 1}`,
            ),
            count: index + 1,
            ...fileOf(summary),
          }
        : [],
    ),
  )

/**
 * The space after "read" matters: "Read a" counts, "readable" and "Reading a" do not.
 */
const isReadToolSummary = (summary: JsonRecord): boolean =>
  ['readDocument', 'readDocumentByPath'].includes(trimmedText(summary.tool)) &&
  trimmedText(summary.summary).toLowerCase().startsWith('read ')

export function fileReadCountFromToolSummaries(summaries: unknown): number | undefined {
  const entries = storedRecords(summaries)
  // Typed reads take precedence and the two counts are not added: with two typed reads and three
  // known by their wording, the answer is 2.
  return entries.filter(isFileRead).length || entries.filter(isReadToolSummary).length || undefined
}

/**
 * Types whose row depends on a message. Others, such as file_change, get no row from here.
 */
const ROW_TYPES: ReadonlySet<string> = new Set(['search', 'tool', 'tool_call', 'skill'])

function activityRow(activity: JsonRecord): LiveActivity | undefined {
  const type = storedActivityType(activity)
  // Must come before the message check, because this row is worded from the label and needs no
  // message.
  if (type === 'connector_connection_request')
    return connectorRequestActivity(activity.label, activity.operation_id)
  // Either false, for a type without rows, or the trimmed text; false and an empty text both end
  // in no row.
  const text = ROW_TYPES.has(type) && trimmedText(activity.message)
  if (!text) return undefined

  const tool = storedText(activity.tool)
  const path = storedText(activity.path)
  // A Drive search with an action has its wording already, so it is kept; without an action the
  // text is reworded like that of other tools.
  const isWorded = isDriveSearchTool(tool) && storedText(activity.action) !== undefined
  const message = redactDisplaySecrets(
    isWorded
      ? text
      : userFacingActivityMessage(tool, text, {
          path,
          sourcePath: storedText(activity.source_path),
          destinationPath: storedText(activity.destination_path),
        }),
  )
  if (type === 'skill') return { kind: 'skill', message, tool }
  // A search with a known state and a valid operation id keeps both. Otherwise it still gets a
  // row, just without them. The type is passed on because the parser would by default look at
  // `activity` first.
  if (type === 'search')
    return searchActivityFromPayload(activity, type) ?? { kind: 'search', message, tool }
  const command = textOf(activity.command)
  return {
    kind: 'tool_call',
    message,
    tool,
    ...sheetActivityFields(activity),
    ...docsActivityFields(activity),
    path,
    filename: storedText(activity.filename),
    operationId: storedText(activity.operation_id),
    command: command && redactDisplaySecrets(command),
    action: textOf(activity.action),
  }
}

/** The rows of a stored turn, listed by the rules of a running one. */
export const liveActivitiesFromActivities = (
  activities: unknown,
): readonly LiveActivity[] | undefined =>
  storedRecords(activities).reduce<readonly LiveActivity[] | undefined>(
    (rows, activity) => appendLiveActivity(rows, activityRow(activity)),
    undefined,
  )
