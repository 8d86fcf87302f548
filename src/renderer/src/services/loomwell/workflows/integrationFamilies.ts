import type { JsonRecord } from '@shared/json/records'

const LEVEL_LABELS = { off: 'Off', read_only: 'Read', read_write: 'Read and write' } as const

/** How much a step may do with one application. */
export type IntegrationLevel = keyof typeof LEVEL_LABELS

export const isIntegrationLevel = (value: unknown): value is IntegrationLevel =>
  typeof value === 'string' && Object.hasOwn(LEVEL_LABELS, value)

/** Undefined for what is no level. */
export const integrationLevelLabel = (value: unknown): string | undefined =>
  isIntegrationLevel(value) ? LEVEL_LABELS[value] : undefined

export interface IntegrationFamily {
  /** Under which a capability policy holds the level. */
  key: string
  label: string
  /** The label with its maker, for places that do not name them. */
  name: string
  provider: 'Google' | 'Microsoft'
  description: string
  /** What older policies have in its place: a yes that means reading. */
  olderKey?: string
}

/** The applications of connected accounts that a step can use, in the order in which people see them. */
export const INTEGRATION_FAMILIES: readonly IntegrationFamily[] = [
  {
    key: 'gmail',
    label: 'Gmail',
    name: 'Gmail',
    provider: 'Google',
    description: 'Read mail and drafts; edit labels.',
    olderKey: 'google',
  },
  {
    key: 'google_calendar',
    label: 'Google Calendar',
    name: 'Google Calendar',
    provider: 'Google',
    description: 'Read events and agenda; create, update, delete and respond.',
  },
  {
    key: 'google_contacts',
    label: 'Contacts',
    name: 'Google Contacts',
    provider: 'Google',
    description: 'List and search contacts.',
  },
  {
    key: 'google_drive',
    label: 'Drive',
    name: 'Google Drive',
    provider: 'Google',
    description: 'Search and read files; create folders, upload, replace and move.',
  },
  {
    key: 'google_sheets',
    label: 'Sheets',
    name: 'Google Sheets',
    provider: 'Google',
    description: 'Read and edit spreadsheets.',
  },
  {
    key: 'google_docs',
    label: 'Docs',
    name: 'Google Docs',
    provider: 'Google',
    description: 'Read and edit documents.',
  },
  {
    key: 'outlook_mail',
    label: 'Outlook mail',
    name: 'Outlook mail',
    provider: 'Microsoft',
    description: 'Read mail.',
    olderKey: 'microsoft',
  },
  {
    key: 'outlook_calendar',
    label: 'Outlook Calendar',
    name: 'Outlook Calendar',
    provider: 'Microsoft',
    description: 'Read events; create, update, delete and propose new times.',
  },
  {
    key: 'sharepoint',
    label: 'SharePoint',
    name: 'SharePoint',
    provider: 'Microsoft',
    description: 'Search and read sites and files; upload, replace and move.',
  },
]

/** What a policy allows, whether it is an older one or not. */
export function integrationLevel(
  policy: JsonRecord,
  { key, olderKey }: IntegrationFamily,
): IntegrationLevel {
  const level = policy[key]
  if (isIntegrationLevel(level) && level !== 'off') return level
  return olderKey && policy[olderKey] === true ? 'read_only' : 'off'
}

export const withIntegrationLevel = (
  policy: JsonRecord,
  { key, olderKey }: IntegrationFamily,
  level: IntegrationLevel,
): JsonRecord => ({ ...policy, [key]: level, ...(olderKey && { [olderKey]: false }) })
