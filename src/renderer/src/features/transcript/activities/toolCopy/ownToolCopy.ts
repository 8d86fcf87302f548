/*
 * Holds the wording and icons of the application's own tools, mostly as tables from tool name to
 * copy, and the functions that look them up. A lookup trims the tool name where it goes through
 * `toolOf`, and gives undefined where a table has no row, which leaves the wording to the caller.
 * Two icon functions work differently: they sort tools into sets and end in a default, so they
 * return an icon for every name. Continuity notes are looked up by tool and action together.
 */
import { searchActivityLabel } from '../activityMessages'
import type { LiveActivity } from '../liveActivity'
import type { ActivityIconKey, ToolCallActivityCopy } from './toolActivityCopy'

type CopyTable = ReadonlyMap<string, ToolCallActivityCopy>
type Copy = ToolCallActivityCopy | undefined

/**
 * Builds a Map so that only listed names are found. In a plain object, a tool called `constructor`
 * would hit an inherited member and be taken for a row.
 */
const table = (rows: Record<string, readonly [ActivityIconKey, string]>): CopyTable =>
  new Map(Object.entries(rows).map(([tool, [iconKey, label]]) => [tool, { iconKey, label }]))

/**
 * A missing tool becomes the empty string, which has no row in the tables but counts as a search
 * in `searchLikeToolCallText`.
 */
const toolOf = (activity: LiveActivity): string => activity.tool?.trim() ?? ''

const READ_TOOLS: ReadonlySet<string> = new Set([
  'getClassification',
  'readDocument',
  'readDocumentByPath',
])
const WRITE_TOOLS: ReadonlySet<string> = new Set([
  'copyPath',
  'createDocument',
  'editDocument',
  'movePath',
  'replaceDocument',
])
const TREE_TOOLS: ReadonlySet<string> = new Set([
  'listDirectory',
  'listTree',
  'loomwell_knowledge_tree',
])
export const loomwellRegistryLookupTools: ReadonlySet<string> = new Set(['searchUser', 'listUsers'])
export const loomwellPeopleTools: ReadonlySet<string> = new Set(['sendNotification'])
/** Work in the analysis sandbox. */
const ANALYSIS_TOOLS: ReadonlySet<string> = new Set([
  'runCommand',
  'writeFile',
  'readFile',
  'listFiles',
  'stageFile',
  'saveOutput',
])

export const REGISTRY_LOOKUP_LABEL = 'Searching Loomwell registry'

/**
 * Exported as a bare table, so whoever looks a name up has to trim it first; the keys match
 * exactly, including letter case.
 */
export const loomwellToolCallCopy: CopyTable = table({
  getClassification: ['read', 'Checked classification'],
  preflightClassification: ['read', 'Checked classification changes'],
  resolveDocumentConflict: ['write', 'Resolved document conflict'],
  findSharedSpacesForColleague: ['folder', 'Checking shared Spaces'],
  reconcileDocumentsToSharedSpace: ['write', 'Reconciling shared documents'],
  searchImages: ['pexels', 'Searched images'],
  viewImage: ['read', 'Looked at image'],
  viewDocumentImage: ['image', 'Viewed Image'],
  listDocumentImages: ['read', 'Checked document images'],
  adoptDocumentImages: ['write', 'Linked image'],
  insertImageIntoDocument: ['write', 'Added image to document'],
  downloadImage: ['write', 'Downloaded image'],
})

const NOTIFICATION_COPY: CopyTable = table({
  listNotifications: ['bell', 'Checking notifications'],
  getNotification: ['bell', 'Reading notification'],
  updateNotification: ['write', 'Updating notification'],
  retractNotification: ['deleted', 'Retracting notification'],
})

const BUILTIN_COPY: CopyTable = table({
  localRunCommand: ['computer', 'Local command'],
  localRead: ['computer', 'Read local file'],
  localWrite: ['computer', 'Local file'],
  localEdit: ['computer', 'Local file'],
  localDelete: ['computer', 'Local file'],
  localCopyToSpace: ['computer', 'Local file'],
  localCopyToLocal: ['computer', 'Local file'],
  listAttachmentSheets: ['read', 'Reading spreadsheet'],
  readAttachmentSheet: ['read', 'Reading spreadsheet'],
  draftPdfReport: ['write', 'Preparing PDF'],
  finalizePdfReport: ['write', 'Generating PDF'],
  listDocumentHistory: ['history', 'Document history'],
  readDocumentVersion: ['history', 'Reading version'],
  restoreDocumentVersion: ['history', 'Requested version restore'],
  saveEmailAttachment: ['write', 'Save email attachment'],
  createWorkflowEmailDraft: ['write', 'Preparing email draft'],
  sendWorkflowEmailDraft: ['write', 'Sending email draft'],
  time_now: ['clock', 'Check Time'],
})

/**
 * Read in two places: alone for email drafts, and ahead of the other rows for built-in tools. A
 * row added here appears in both.
 */
const EMAIL_DRAFT_COPY: CopyTable = table({
  attachFilesToEmailDraft: ['write', 'Attaching files to email'],
  composeOutlook: ['outlook', 'Preparing Outlook email'],
})

/** By tool and settled action; a call that still runs has no row. */
const CONTINUITY_NOTE_PREFIXES: ReadonlyMap<string, readonly [ActivityIconKey, string]> = new Map(
  Object.entries<readonly [ActivityIconKey, string]>({
    'readConversationNote read': ['read', 'Read'],
    'editConversationNote updated': ['write', 'Updated'],
    'editConversationNote unchanged': ['read', 'Unchanged'],
    'clearConversationNote cleared': ['deleted', 'Cleared'],
    'clearConversationNote already_empty': ['read', 'Already empty'],
  }),
)

/**
 * Makes texts comparable that differ only in spacing or case: `  A   File ` becomes `a file`.
 */
export const normalizeActivityText = (text: string): string =>
  text.trim().replace(/\s+/g, ' ').toLowerCase()

export const isAnalysisExecActivity = (activity: LiveActivity): boolean =>
  activity.kind === 'tool_call' && ANALYSIS_TOOLS.has(toolOf(activity))

/** Whether a text names no file in particular. */
export const isGenericActivityTarget = (text: string): boolean =>
  /^(?:a\s+)?(?:file|document)$/i.test(text.trim())

export function searchLikeToolCallText(activity: LiveActivity): string | undefined {
  const tool = toolOf(activity)
  // A call without a tool name counts as a search, which leaves the decision to its message.
  const isSearch =
    !tool || tool === 'searchDocuments' || tool === 'web_search' || TREE_TOOLS.has(tool)
  // Both `false`, for another tool, and an empty search text end as undefined, so a returned text
  // is never empty.
  return (isSearch && searchActivityLabel(activity.message)) || undefined
}

/**
 * A tool in neither set gets `zap`; `editDocument` gives `write`, but `viewImage` gives `zap`
 * although it has a `read` icon in the table above.
 */
export function loomwellToolCallIconKey(tool: string): ActivityIconKey {
  if (READ_TOOLS.has(tool.trim())) return 'read'
  return WRITE_TOOLS.has(tool.trim()) ? 'write' : 'zap'
}

/**
 * Both an unknown tool and an absent one fall through to `search`.
 */
export function activityIconKey(tool: string | undefined): ActivityIconKey {
  if (TREE_TOOLS.has(tool?.trim() ?? '')) return 'folder'
  return tool?.trim() === 'web_search' ? 'globe' : 'search'
}

export function conversationNoteToolCallActivityCopy({ tool, action }: LiveActivity): Copy {
  // Tool and action must both match exactly. A missing action makes a key such as
  // `readConversationNote undefined`, which has no row, just as a running call has none.
  const row = CONTINUITY_NOTE_PREFIXES.get(`${tool} ${action}`)
  return row && { iconKey: row[0], prefix: row[1], label: 'Continuity Note' }
}

export const notificationToolCallActivityCopy = (activity: LiveActivity): Copy =>
  NOTIFICATION_COPY.get(toolOf(activity))

export const emailDraftToolCallActivityCopy = (activity: LiveActivity): Copy =>
  EMAIL_DRAFT_COPY.get(toolOf(activity))

export function builtinToolCallActivityCopy(activity: LiveActivity): Copy {
  const tool = toolOf(activity)
  // The message serves as the label only if its target is a single name. `Checking classification
  // of team/Budget` fails at the slash, and as neither table below lists this tool, the result is
  // undefined.
  if (tool === 'getClassification' && /^Checking classification of [^/]+$/.test(activity.message))
    return { iconKey: 'read', label: activity.message }
  // The two tables share no tool name, so their order only matters if one is added to both; its
  // email row would then win.
  return EMAIL_DRAFT_COPY.get(tool) ?? BUILTIN_COPY.get(tool)
}
