/*
 * Picks the Google document and spreadsheet fields out of a payload that may use snake case or
 * camel case. The snake case name is read first, and the other only when that is null or
 * undefined, so an invalid snake case id does not fall back.
 */
import type { GoogleActivityFields } from './liveActivity'
import { safeText } from './values'

const DOCUMENT_ID = /^[\w-]+$/
/**
 * Both id patterns cover the whole string, so an id with a slash or space is refused. This one
 * also stops at 200 characters.
 */
const SPREADSHEET_ID = /^[\w-]{1,200}$/
const MAX_DETAIL_LENGTH = 2048
const MAX_TITLE_LENGTH = 800

interface DocsSource {
  google_doc_id?: unknown
  googleDocId?: unknown
  google_doc_detail?: unknown
  googleDocDetail?: unknown
}

interface SheetSource {
  spreadsheet_id?: unknown
  spreadsheetId?: unknown
  spreadsheet_title?: unknown
  spreadsheetTitle?: unknown
  sheet_detail?: unknown
  sheetDetail?: unknown
}

/**
 * An id that does not fit becomes undefined; it is neither trimmed nor shortened.
 */
const idOf = (value: unknown, form: RegExp): string | undefined =>
  typeof value === 'string' && form.test(value) ? value : undefined

export const docsActivityFields = (source: DocsSource): GoogleActivityFields => ({
  googleDocId: idOf(source.google_doc_id ?? source.googleDocId, DOCUMENT_ID),
  googleDocDetail: safeText(source.google_doc_detail ?? source.googleDocDetail, MAX_DETAIL_LENGTH),
})

export const sheetActivityFields = (source: SheetSource): GoogleActivityFields => ({
  spreadsheetId: idOf(source.spreadsheet_id ?? source.spreadsheetId, SPREADSHEET_ID),
  spreadsheetTitle: safeText(source.spreadsheet_title ?? source.spreadsheetTitle, MAX_TITLE_LENGTH),
  sheetDetail: safeText(source.sheet_detail ?? source.sheetDetail, MAX_DETAIL_LENGTH),
})

export const isDriveSearchTool = (tool: string | undefined): boolean =>
  tool === 'searchGoogleDriveItems' || tool === 'searchGoogleDriveDrives'
