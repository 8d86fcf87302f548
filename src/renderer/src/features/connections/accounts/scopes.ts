/*
 * Turns the scopes granted to an account into one comma-separated line of readable labels. The
 * lookup goes by provider first, as the same scope string, such as openid, can stand under both.
 */
import type { IntegrationConnectionStatus } from '@renderer/services/loomwell/integrations/integrationRecords'
import type { AccountProvider } from './createAccounts'

/**
 * The lookup compares whole strings, so the keys need this prefix in full.
 */
const AT_GOOGLE = 'https://www.googleapis.com/auth/'

const LABELS: Record<AccountProvider, ReadonlyMap<string, string>> = {
  google: new Map([
    [`${AT_GOOGLE}calendar.readonly`, 'Calendar read'],
    [`${AT_GOOGLE}calendar.events`, 'Calendar events'],
    [`${AT_GOOGLE}calendar`, 'Calendar full access'],
    [`${AT_GOOGLE}gmail.modify`, 'Gmail modify'],
    [`${AT_GOOGLE}gmail.readonly`, 'Gmail read'],
    [`${AT_GOOGLE}gmail.compose`, 'Gmail compose'],
    [`${AT_GOOGLE}gmail.settings.basic`, 'Gmail settings'],
    [`${AT_GOOGLE}drive`, 'Drive access'],
    [`${AT_GOOGLE}contacts.readonly`, 'Contacts read'],
    [`${AT_GOOGLE}directory.readonly`, 'Directory read'],
    [`${AT_GOOGLE}contacts.other.readonly`, 'Other contacts read'],
    [`${AT_GOOGLE}userinfo.profile`, 'Profile identity'],
    [`${AT_GOOGLE}userinfo.email`, 'Email identity'],
    ['openid', 'OpenID identity'],
  ]),
  microsoft: new Map([
    ['offline_access', 'Offline access'],
    ['openid', 'OpenID identity'],
    ['profile', 'Profile identity'],
    ['User.Read', 'Signed-in user profile'],
    ['Mail.ReadWrite', 'Mail read and write'],
    ['Mail.Send', 'Mail send'],
    ['Calendars.ReadWrite', 'Calendar read and write'],
    ['Contacts.Read', 'Read contacts'],
    ['Files.ReadWrite', 'Files read and write'],
  ]),
}

/** What an account lets agents do, in words. */
export function scopeSummary(
  provider: AccountProvider,
  account: IntegrationConnectionStatus | undefined,
): string {
  // A missing account and a missing scope list are treated like an empty list.
  const scopes = account?.scopes ?? []
  if (scopes.length === 0)
    return `No ${provider === 'google' ? 'Google' : 'Outlook'} scopes granted yet.`
  // Keeps the account's own order, and shows a scope without a label as it is instead of dropping
  // it: openid and then x.y become "OpenID identity, x.y".
  return scopes.map((scope) => LABELS[provider].get(scope) ?? scope).join(', ')
}
