/*
 * Words the rows of tools that are recognised by their provider alone. A tool name is matched
 * against an ordered list of providers, and the first that fits supplies the icon and a sentence
 * template; SharePoint tools are worded by verb and outcome instead. The progress line has exact
 * labels for Outlook tools and reuses the row's label for SharePoint ones. Each row also carries
 * `matchedBy`, which tells what it was recognised by.
 */
import type { LiveActivity } from '../liveActivity'
import { emailDraftToolCallActivityCopy } from './ownToolCopy'
import type { ActivityIconKey, ToolCallActivityCopy } from './toolActivityCopy'

interface ToolCallCopySource {
  id: string
  iconKey: ActivityIconKey
  provider: string
  templates?: readonly string[]
  /** How names of the provider's tools begin, in exactly these letters. */
  prefixes?: readonly string[]
  /** What names of the provider's tools hold, in any letter case. */
  contains: readonly string[]
}

/**
 * For providers without templates of their own. The placeholder is replaced only once, so a
 * template can hold it a single time.
 */
const DEFAULT_TEMPLATES = ['Fetching from {provider}', 'Pulling from {provider}']

/** The first provider to which a tool belongs words its rows. */
const PROVIDERS: readonly ToolCallCopySource[] = [
  {
    id: 'google-drive',
    iconKey: 'googleDrive',
    provider: 'Google Drive',
    contains: ['googledrive'],
  },
  {
    id: 'google-calendar',
    iconKey: 'googleCalendar',
    provider: 'Google Calendar',
    contains: ['googlecalendar'],
  },
  {
    id: 'google-contacts',
    iconKey: 'google',
    provider: 'Google Contacts',
    contains: ['googlecontacts'],
  },
  {
    id: 'google-sheets',
    iconKey: 'googleSheets',
    provider: 'Google Sheets',
    templates: ['Using {provider}'],
    contains: ['googlesheet', 'googlespreadsheet'],
  },
  {
    id: 'gmail',
    iconKey: 'gmail',
    provider: 'Gmail',
    prefixes: [
      'listGoogle',
      'searchGoogle',
      'readGoogle',
      'createGoogle',
      'sendGoogle',
      'editGoogle',
      'updateGoogle',
      'deleteGoogle',
      'getGoogle',
    ],
    contains: ['gmail'],
  },
  { id: 'sharepoint', iconKey: 'sharepoint', provider: 'SharePoint', contains: ['sharepoint'] },
  { id: 'onedrive', iconKey: 'microsoft', provider: 'Microsoft', contains: ['onedrive'] },
  {
    id: 'outlook',
    iconKey: 'outlook',
    provider: 'Outlook',
    prefixes: [
      'listMicrosoft',
      'readMicrosoft',
      'createMicrosoft',
      'sendMicrosoft',
      'updateMicrosoft',
      'deleteMicrosoft',
      'getMicrosoft',
    ],
    contains: ['outlook'],
  },
  { id: 'notion', iconKey: 'notion', provider: 'Notion', contains: ['notion'] },
  { id: 'slack', iconKey: 'slack', provider: 'Slack', contains: ['slack'] },
]

/** By the verb with which a tool's name begins. */
const SHAREPOINT_LABELS: ReadonlyMap<string | undefined, string> = new Map(
  Object.entries({
    search: 'Searching SharePoint',
    list: 'Browsing SharePoint',
    download: 'Downloading SharePoint file',
    create: 'Creating SharePoint folder',
    upload: 'Uploading SharePoint file',
    replace: 'Replacing SharePoint file',
    move: 'Moving SharePoint item',
  }),
)

const OUTLOOK_PROGRESS: ReadonlyMap<string, string> = new Map(
  Object.entries({
    listMicrosoftMailMessages: 'Listing Outlook messages',
    readMicrosoftMailMessage: 'Reading Outlook message',
    getMicrosoftMailProfile: 'Checking Outlook profile',
    listMicrosoftCalendars: 'Listing Outlook calendars',
    readMicrosoftCalendar: 'Reading Outlook calendar',
    listMicrosoftCalendarEvents: 'Listing Outlook calendar events',
    readMicrosoftCalendarAgenda: 'Reading Outlook calendar agenda',
    readMicrosoftCalendarEvent: 'Reading Outlook calendar event',
    createMicrosoftCalendarEvent: 'Creating Outlook calendar event',
    updateMicrosoftCalendarEvent: 'Updating Outlook calendar event',
    deleteMicrosoftCalendarEvent: 'Deleting Outlook calendar event',
  }),
)

function belongsTo(source: ToolCallCopySource, tool: string): boolean {
  const lower = tool.toLowerCase()
  // `contains` is compared with the lowered name, so its entries must be in lower case themselves;
  // prefixes are compared with the name as it stands. An empty name matches no provider.
  return (
    source.contains.some((part) => lower.includes(part)) ||
    (source.prefixes ?? []).some((prefix) => tool.startsWith(prefix))
  )
}

/** Picks one of several wordings, the same for the same text every time. */
function stableIndex(seed: string, length: number): number {
  let hash = 0
  // `| 0` keeps the hash within 32 bits. For `ab` it is 97, then 97 × 31 + 98 = 3105, which picks
  // index 1 of two wordings.
  for (let index = 0; index < seed.length; index += 1)
    hash = (Math.imul(hash, 31) + seed.charCodeAt(index)) | 0
  // The hash can be negative, and its remainder would be no valid index. `length` must be above
  // zero.
  return Math.abs(hash) % length
}

function sharePointLabel(tool: string, { action, message }: LiveActivity): string {
  // Takes the leading run of lower-case letters: `upload` from `uploadMicrosoftSharePointFile`.
  // `SharePointThing` has none, so the lookup gets undefined and ends in the general wording.
  const verb = /^[a-z]+/.exec(tool)?.[0]
  if (verb !== 'read') return SHAREPOINT_LABELS.get(verb) ?? 'Working in SharePoint'
  // Only reading has a wording for each outcome; the other verbs keep one label in every state.
  if (action === 'unconfirmed') return "Couldn't read SharePoint file"
  if (action !== 'completed') return 'Reading SharePoint file'
  // A message that just repeats the tool's name says nothing about the file, so it is left out.
  const file = message === tool ? '' : message.trim()
  return file ? `Read SharePoint file: ${file}` : 'Read SharePoint file'
}

/** The row of a tool that only its provider is known of. */
export function externalToolCallActivityCopy(
  activity: LiveActivity,
): ToolCallActivityCopy | undefined {
  const tool = activity.tool?.trim() ?? ''
  // Has to precede the provider search: the name contains `outlook` and would be worded as
  // fetching from Outlook, though the tool prepares an email.
  if (tool === 'composeOutlook') {
    const draft = emailDraftToolCallActivityCopy(activity)
    return draft && { ...draft, matchedBy: tool }
  }
  // The order of the list decides. `searchGoogleDriveItems` fits both Drive and Gmail's prefix
  // `searchGoogle`, and Drive wins because it stands first; likewise SharePoint has to stand
  // before Outlook.
  const source = PROVIDERS.find((provider) => belongsTo(provider, tool))
  if (!source) return undefined
  const { id, iconKey, provider, templates = DEFAULT_TEMPLATES } = source
  if (id === 'sharepoint') {
    const label = sharePointLabel(tool, activity)
    // With tool and label in the key, a running read differs from a finished one and one file from
    // another; other providers are keyed by their id alone.
    return { iconKey, label, matchedBy: `sharepoint:${tool}:${label}` }
  }
  // Tool and message together are the seed, so the wording holds across repeated calls but may
  // change when the message does.
  const template = templates[stableIndex(`${tool}:${activity.message}`, templates.length)] ?? ''
  return { iconKey, label: template.replace('{provider}', provider), matchedBy: id }
}

const SHAREPOINT_TOOL = /^[a-z]+MicrosoftSharePoint/

/** What the progress line says of an Outlook or SharePoint tool. */
export function microsoftToolProgressLabel(activity: LiveActivity): string | undefined {
  const tool = activity.tool?.trim() ?? ''
  // Any other tool, an Outlook one that isn't listed included, gets no label here.
  const label =
    OUTLOOK_PROGRESS.get(tool) ??
    (SHAREPOINT_TOOL.test(tool) ? externalToolCallActivityCopy(activity)?.label : undefined)
  const isOver = activity.action === 'completed' || activity.action === 'unconfirmed'
  // Once the call is over, a label in the present tense would be wrong. A tool without a label
  // stays undefined and is not turned into `Working`.
  return label && isOver ? 'Working' : label
}
