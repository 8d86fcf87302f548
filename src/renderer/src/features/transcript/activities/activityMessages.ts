/*
 * Turns tool names, raw messages and paths into the words a person reads.
 * `userFacingActivityMessage` rewrites a message that adds nothing to the tool's name, first from
 * the wordings for folder and file tools, then from the general display names. `liveActivityText`
 * takes a whole activity and strips the leading verb its kind allows for, so that a row can show
 * the verb as its prefix. When stripping would leave nothing, the message stays as it was.
 */
import { lastLocalSegment } from '@shared/text/pathSegments'
import type { LiveActivity } from './liveActivity'

interface ActivityPaths {
  path?: string
  sourcePath?: string
  destinationPath?: string
}

interface TargetWording {
  verb: string
  /** In order of preference. */
  targets: readonly (keyof ActivityPaths)[]
  /**
   * Stands alone when none of the targets is filled in, so it has to read as a whole message.
   */
  withoutTarget: string
  /** Messages that say no more than the tool's name does. */
  emptyMessages: readonly string[]
}

const searchedDirectory: TargetWording = {
  verb: 'Searching',
  targets: ['path', 'destinationPath', 'sourcePath'],
  withoutTarget: 'Searching files',
  emptyMessages: ['', 'Loomwell'],
}

/**
 * As a map, this finds nothing for a tool called `constructor`, where a plain object would hand
 * back an inherited member.
 */
const TARGET_WORDINGS: ReadonlyMap<string, TargetWording> = new Map(
  Object.entries<TargetWording>({
    listDirectory: searchedDirectory,
    listTree: searchedDirectory,
    createDirectory: {
      verb: 'Created',
      targets: ['path', 'destinationPath'],
      withoutTarget: 'Created folder',
      emptyMessages: [''],
    },
    copyPath: {
      verb: 'Copied',
      targets: ['destinationPath', 'path', 'sourcePath'],
      withoutTarget: 'Copied item',
      emptyMessages: ['', 'Loomwell'],
    },
    deletePath: {
      verb: 'Deleted',
      targets: ['path', 'sourcePath', 'destinationPath'],
      withoutTarget: 'Deleted item',
      emptyMessages: ['', 'Loomwell'],
    },
  }),
)

/** The first word found anywhere in a tool's name gives its display name. */
const NAME_PARTS = [
  ['GoogleDrive', 'Google Drive'],
  ['GoogleMail', 'Gmail'],
  ['GoogleCalendar', 'Google Calendar'],
  ['GoogleContacts', 'Google Contacts'],
] as const
const GOOGLE_TOOL = /^(?:list|search|read|create|send|edit|update|delete|get)Google/
const MICROSOFT_TOOL = /^(?:list|read|create|send|update|delete|get)Microsoft/
const TOOL_NAMES: ReadonlyMap<string, string> = new Map(
  Object.entries({
    web_search: 'Searching the web',
    searchDocuments: 'Searching',
    listDirectory: 'Searching',
    listTree: 'Searching',
    readDocument: 'Searching',
    readDocumentByPath: 'Searching',
    createDocument: 'Updating files',
    replaceDocument: 'Updating files',
    editDocument: 'Updating files',
    createDirectory: 'Updating files',
    copyPath: 'Updating files',
    movePath: 'Updating files',
    deletePath: 'Updating files',
  }),
)

export function humanizeToolName(tool: string): string {
  // These parts must be tried before the two patterns below, which are broader:
  // `searchGoogleDriveItems` gives `Google Drive`, while `editGoogleDoc` holds none of the parts
  // and becomes plain `Google`.
  const named = NAME_PARTS.find(([part]) => tool.includes(part))
  if (named) return named[1]
  if (GOOGLE_TOOL.test(tool)) return 'Google'
  if (MICROSOFT_TOOL.test(tool)) return 'Microsoft'
  return TOOL_NAMES.get(tool) ?? 'Using tool'
}

function documentSearchMessage(message: string): string {
  // A message of this form with nothing after the colon gives an empty string, one of another form
  // gives undefined, and the two are worded differently. `Searched Loomwell for: tides` becomes
  // `Searching for tides`; `Lookup tides` becomes `Searching tides`. The `s` flag lets a query run
  // over several lines.
  const query = /^searched loomwell for:(.*)$/is.exec(message)?.[1]?.trim()
  if (query === undefined) return message.replace(/^lookup\b/i, 'Searching')
  return query ? `Searching for ${query}` : 'Searching'
}

/** Replaces messages that only repeat the tool's name, or its inner wording, by what a person would say. */
export function userFacingActivityMessage(
  toolName: string | undefined,
  text: string,
  paths: ActivityPaths = {},
): string {
  const tool = toolName?.trim()
  const message = text.trim()
  if (!tool) return message
  // Whatever the message says is dropped for this tool: the name comes from the path alone, with
  // `file` when the path yields none.
  if (tool === 'localRead') return lastLocalSegment(paths.path ?? '') ?? 'file'

  const wording = TARGET_WORDINGS.get(tool)
  if (wording && (message === tool || wording.emptyMessages.includes(message))) {
    // Blank paths are passed over like absent ones. `copyPath` with an empty message, a blank
    // `destinationPath` and the `path` `docs/a.md` gives `Copied docs/a.md`.
    const target = wording.targets.map((name) => paths[name]).find((path) => path?.trim())
    return target ? `${wording.verb} ${target}` : wording.withoutTarget
  }
  if (message === tool) return humanizeToolName(tool)
  return tool === 'searchDocuments' ? documentSearchMessage(message) : message
}

const SEARCH_LEAD_IN =
  /^(?:searched|searching)(?:\s+(?:the\s+)?(?:live\s+)?web)?\s+(?:for\s+)?:?\s*/i

/** What a search looks for; empty when its message says nothing but that it searches. */
export const searchActivityLabel = (message: string): string =>
  message.replace(SEARCH_LEAD_IN, '').trim()

const READ_LEAD_IN = /^read\s+/i
/**
 * The space after the verb is required, so a file called `updated.md` keeps its name while
 * `Updated plan.md` becomes `plan.md`.
 */
const CHANGE_LEAD_IN = /^(?:edit|edited|changed|created|wrote|updated|moved|deleted|copied)\s+/i
const SKILL_LEAD_IN = /^skill:\s*/i

function lateReceiptText({ tool, action }: LiveActivity): string {
  const subject = tool === 'localRunCommand' ? 'command' : 'file action'
  // Any action but `succeeded` counts as failed, a missing one included.
  const outcome = action === 'succeeded' ? 'successful' : 'failed'
  return `Earlier uncertain local ${subject} later confirmed as ${outcome}. The Agent may not have seen this result.`
}

/** The part of an activity's message that is shown beside its icon. */
export function liveActivityText(activity: LiveActivity): string {
  const { kind, message } = activity
  // These messages are shown whole, even when they open with a verb that their kind would strip
  // below.
  if (activity.localOperationState || activity.searchState) return message
  const withoutLeadIn = (leadIn: RegExp) => message.replace(leadIn, '').trim() || message
  switch (kind) {
    case 'warning':
      // This message is a code, not text for a person, so it is swapped for a sentence built from
      // the tool and the action.
      return message === 'local_receipt_reconciled' ? lateReceiptText(activity) : message
    case 'reading':
      return withoutLeadIn(READ_LEAD_IN)
    case 'file_change':
      return withoutLeadIn(CHANGE_LEAD_IN)
    case 'search':
      return searchActivityLabel(message) || message
    case 'tool_call':
      return message.trim() || message
    case 'skill':
      return withoutLeadIn(SKILL_LEAD_IN)
    default:
      return message
  }
}
