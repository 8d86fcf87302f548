/*
 * Words calls to Google documents, Drive and spreadsheets. Each function looks up its tool, then
 * picks the text for the activity's phase; an unknown tool or a phase without words gives
 * undefined, so that the caller can try another wording. Spreadsheet tools share one text for an
 * unconfirmed call, while documents and the Drive import have their own.
 */
import { isDriveSearchTool } from '../googleActivity'
import type { LiveActivity } from '../liveActivity'
import type { ToolCallActivityCopy, ToolPhases } from './toolActivityCopy'

interface ConfirmedPhases extends ToolPhases {
  /** The turn ended before anybody learned how the call did. */
  unconfirmed: string
}

/** Without an icon: documents have one of their own. */
type DocsCopy = Pick<ToolCallActivityCopy, 'label'> & { prefix: string }

/**
 * A map answers only to the names put into it; a plain object would also answer to inherited ones
 * such as `constructor`.
 */
const DOCS_TOOLS: ReadonlyMap<string | undefined, ConfirmedPhases> = new Map(
  Object.entries({
    createGoogleDoc: {
      running: 'Creating Google Doc',
      completed: 'Created Google Doc',
      unconfirmed: 'Google Doc creation not confirmed',
    },
    editGoogleDoc: {
      running: 'Editing Google Doc',
      completed: 'Edited Google Doc',
      unconfirmed: 'Google Doc edit not confirmed',
    },
    readGoogleDoc: {
      running: 'Reading Google Doc',
      completed: 'Read Google Doc',
      unconfirmed: 'Google Doc read not confirmed',
    },
  }),
)

const DRIVE_IMPORT: ConfirmedPhases = {
  running: 'Downloading from Drive',
  completed: 'Downloaded from Drive',
  unconfirmed: 'Drive download not confirmed',
}

const SHEET_TOOLS: ReadonlyMap<string | undefined, ToolPhases> = new Map(
  Object.entries({
    createGoogleSpreadsheet: { running: 'Creating spreadsheet', completed: 'Created spreadsheet' },
    readGoogleSpreadsheet: {
      running: 'Reading spreadsheet details',
      completed: 'Read spreadsheet details',
    },
    readGoogleSheetValues: { running: 'Reading cells', completed: 'Read cells' },
    updateGoogleSheetValues: { running: 'Editing cells', completed: 'Edited cells' },
    appendGoogleSheetRows: { running: 'Appending rows', completed: 'Appended rows' },
    clearGoogleSheetValues: { running: 'Clearing cells', completed: 'Cleared cells' },
    addGoogleSheetTab: { running: 'Adding tab', completed: 'Added tab' },
  }),
)

function phaseOf(
  phases: ConfirmedPhases | undefined,
  action: string | undefined,
): string | undefined {
  // The check limits the action to the three keys of the phases. A failed call, for example, gets
  // no wording here.
  const isPhase = action === 'running' || action === 'completed' || action === 'unconfirmed'
  return isPhase ? phases?.[action] : undefined
}

/**
 * Empty and absent parts are dropped before joining, so no separator is left hanging: "Budget" and
 * undefined give just "Budget".
 */
const joinDetails = (...details: (string | undefined)[]): string =>
  details.filter(Boolean).join(' · ')

export function docsActivityCopy(activity: LiveActivity): DocsCopy | undefined {
  const { tool, message } = activity
  const prefix = phaseOf(DOCS_TOOLS.get(tool), activity.action)
  if (!prefix) return undefined
  // A created document is labelled by the message alone; for reading and editing, the detail
  // follows it.
  const label =
    tool === 'createGoogleDoc' ? message : joinDetails(message, activity.googleDocDetail)
  return { prefix, label }
}

export function driveSearchActivityCopy(activity: LiveActivity): ToolCallActivityCopy | undefined {
  const { tool, action, message } = activity
  const iconKey = 'googleDrive'
  if (tool === 'importGoogleDriveFile') {
    // Ends here even without a phase, so an import is never worded as a search.
    const prefix = phaseOf(DRIVE_IMPORT, action)
    return prefix ? { iconKey, prefix, label: message } : undefined
  }
  if (!isDriveSearchTool(tool)) return undefined
  switch (action) {
    case 'completed':
      // The message is left out once the search is completed; the other two phases show it after
      // their prefix.
      return { iconKey, label: 'Searched Drive', emphasis: true }
    case 'running':
      return { iconKey, prefix: 'Searching Drive for', label: message }
    case 'unconfirmed':
      return { iconKey, prefix: 'Drive search not confirmed for', label: message }
    default:
      return undefined
  }
}

export function sheetActionLabel({ tool, action }: LiveActivity): string | undefined {
  const phases = SHEET_TOOLS.get(tool)
  // The `phases &&` matters: spreading undefined would still yield an object with the
  // `unconfirmed` text, and every unconfirmed call of any tool would then read as a spreadsheet
  // action.
  return phaseOf(phases && { ...phases, unconfirmed: 'Spreadsheet action not confirmed' }, action)
}

export function sheetActivityCopy(activity: LiveActivity): ToolCallActivityCopy | undefined {
  const action = sheetActionLabel(activity)
  if (!action) return undefined
  // With a title or detail, the action becomes the prefix: "Reading cells" before "Budget ·
  // A1:B2". With neither, the action itself is the label and is emphasised.
  const target = joinDetails(activity.spreadsheetTitle, activity.sheetDetail)
  return target
    ? { iconKey: 'googleSheets', prefix: action, label: target }
    : { iconKey: 'googleSheets', label: action, emphasis: true }
}
