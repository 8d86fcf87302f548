import { sheetActionLabel } from './toolCopy/googleToolCopy'
import type { LiveActivity } from './liveActivity'

/** What a turn did to one Google document. */
export interface DocActivity {
  id: string
  title: string
  actions: LiveActivity[]
}

/** What a turn did to one Google spreadsheet. */
export interface SheetActivity {
  id: string
  title?: string
  actions: LiveActivity[]
}

/** One operation may be reported more than once. */
function addAction(actions: LiveActivity[], action: LiveActivity): void {
  const isKnown = actions.some((held) => held.operationId === action.operationId)
  if (!action.operationId || !isKnown) actions.push(action)
}

export function collectDocActivity(
  activities: readonly LiveActivity[],
): ReadonlyMap<string, DocActivity> {
  const docs = new Map<string, DocActivity>()
  for (const activity of activities) {
    const { googleDocId: id, tool, action, message } = activity
    const isChange = tool === 'editGoogleDoc' || tool === 'createGoogleDoc'
    if (!id || !isChange || action !== 'completed') continue
    const doc = docs.get(id) ?? { id, title: message, actions: [] }
    addAction(doc.actions, activity)
    docs.set(id, doc)
  }
  return docs
}

/** A spreadsheet may be renamed on the way: its last title counts. */
export function collectSheetActivity(
  activities: readonly LiveActivity[],
): ReadonlyMap<string, SheetActivity> {
  const sheets = new Map<string, SheetActivity>()
  for (const activity of activities) {
    const { spreadsheetId: id, spreadsheetTitle, action } = activity
    if (!id || action !== 'completed' || !sheetActionLabel(activity)) continue
    const sheet = sheets.get(id) ?? { id, actions: [] }
    if (spreadsheetTitle) sheet.title = spreadsheetTitle
    addAction(sheet.actions, activity)
    sheets.set(id, sheet)
  }
  return sheets
}
