/*
 * Words mail and contacts calls in two ways. `gmailSearchActivityCopy` takes a search that names
 * its query; `gmailToolCallActivityCopy` takes any tool whose name points to mail or contacts,
 * with the exact phases of a known tool first and a guess from name and message second. Since the
 * second also accepts searches, the first has to be asked before it.
 */
import type { LiveActivity } from '../liveActivity'
import type { ToolCallActivityCopy, ToolPhases } from './toolActivityCopy'

const GMAIL_TOOLS: ReadonlyMap<string, ToolPhases> = new Map(
  Object.entries({
    listGoogleMailMessages: { running: 'Listing messages', completed: 'Listed messages' },
    searchGoogleMailMessages: { running: 'Searching messages', completed: 'Searched messages' },
    readGoogleMailMessage: { running: 'Reading message', completed: 'Read message' },
    readGoogleMailThread: { running: 'Reading thread', completed: 'Read thread' },
    listGoogleMailLabels: { running: 'Listing labels', completed: 'Listed labels' },
    listGoogleMailDrafts: { running: 'Listing drafts', completed: 'Listed drafts' },
    readGoogleMailDraft: { running: 'Reading draft', completed: 'Read draft' },
    getGoogleMailProfile: { running: 'Reading profile', completed: 'Read profile' },
    editGoogleMailLabels: { running: 'Updating labels', completed: 'Updated labels' },
    composeGmail: { running: 'Drafting email', completed: 'Drafted email' },
  }),
)

const SEARCH_PREFIXES: ReadonlyMap<string | undefined, string> = new Map(
  Object.entries({
    running: 'Search Gmail',
    completed: 'Search Gmail',
    unconfirmed: "Couldn't confirm Gmail search for",
  }),
)

export const isNativeGmailActivityTool = (tool: string): boolean => GMAIL_TOOLS.has(tool)

/** A search that names what it looks for. */
export function gmailSearchActivityCopy(activity: LiveActivity): ToolCallActivityCopy | undefined {
  // A message that only repeats the tool's name is no query. Such a search, or one whose action
  // has no prefix, is left to the general mail wording.
  const label = activity.message.trim()
  const prefix = SEARCH_PREFIXES.get(activity.action)
  if (activity.tool !== 'searchGoogleMailMessages' || !label || label === activity.tool || !prefix)
    return undefined
  return { iconKey: 'gmail', prefix, label }
}

const CONTACTS = /google_?contacts/i
/**
 * "GoogleMail" must match in exactly this case; the other two patterns ignore case.
 */
const isMailOrContacts = (tool: string): boolean =>
  tool.includes('GoogleMail') || /gmail/i.test(tool) || CONTACTS.test(tool)

/** By the verb with which a tool's name begins, or that stands in it between underscores. */
const STREAM_LABELS = [
  [/^(?:search|list)|_search(?:_|$)/, 'Searching'],
  [/^(?:create|edit|update)|_(?:create|edit|update)(?:_|$)/, 'Drafting'],
  [/^send|_send(?:_|$)/, 'Sending'],
  [/^(?:read|get|fetch)|_(?:read|get|fetch)(?:_|$)/, 'Fetching Messages'],
] as const

export function gmailStreamLabel(toolName: string, message: string): string {
  // The verb patterns are written in lower case, so the name has to be lowered before they are
  // tried.
  const tool = toolName.toLowerCase()
  if (CONTACTS.test(tool)) return 'Fetching Contact'
  // The message outranks the tool's name: "Searched for invoices" gives "Searching" even for a
  // tool that begins with "read".
  if (/^(?:search|searched|searching)\b/i.test(message)) return 'Searching'
  // The first matching pattern decides: "gmail_send_email" contains "_send_" and gives "Sending".
  return STREAM_LABELS.find(([verb]) => verb.test(tool))?.[1] ?? 'Fetching'
}

function phaseLabel(tool: string, action: string | undefined): string | undefined {
  const phases = GMAIL_TOOLS.get(tool)
  if (!phases) return undefined
  if (action === 'running' || action === 'completed') return phases[action]
  // Built from the running label with a small first letter: "Reading thread" becomes "Couldn't
  // confirm reading thread". Any other action gives undefined, and the caller falls back to
  // `gmailStreamLabel`.
  const { running } = phases
  return action === 'unconfirmed'
    ? `Couldn't confirm ${running.charAt(0).toLowerCase()}${running.slice(1)}`
    : undefined
}

export function gmailToolCallActivityCopy(
  activity: LiveActivity,
): ToolCallActivityCopy | undefined {
  const tool = activity.tool?.trim() ?? ''
  if (!isMailOrContacts(tool)) return undefined
  const label = phaseLabel(tool, activity.action) ?? gmailStreamLabel(tool, activity.message)
  return { iconKey: 'gmail', prefix: 'Gmail', label }
}
