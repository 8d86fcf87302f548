/*
 * Shows one Google or Microsoft account as a row with its status and its buttons. Connecting is
 * handed to the shared accounts object, which tells the outcome itself. Disconnecting is saved
 * from here, and the result is written to the same shared statuses, from which a fresh read then
 * follows.
 */
import { AppRow, AppStatus } from '@renderer/kit/settings/AppRow'
import type { IntegrationConnectionStatus } from '@renderer/services/loomwell/integrations/integrationRecords'
import { isDesktopRuntime } from '@renderer/services/loomwell/transport'
import { listShows, useListSaving } from '@renderer/services/saving/useListSaving'
import { localTime } from '../localTime'
import { ACCOUNT_NAMES, type AccountProvider } from '../accounts/createAccounts'
import { scopeSummary } from '../accounts/scopes'
import type { Connections } from '../connectionsOf'
import { ConnectActions } from './ConnectActions'
import type { RowPlace } from './useRows'

const DESCRIPTIONS: Record<AccountProvider, string> = {
  google: 'Use your Google Calendar, Gmail, Contacts, and Drive context.',
  microsoft: 'Use your Outlook Mail and Calendar context.',
}

interface AccountRowProps {
  connections: Connections
  provider: AccountProvider
  account: IntegrationConnectionStatus
  place: RowPlace
}

/** The person's own account at Google or Microsoft. */
export function AccountRow({ connections, provider, account, place }: AccountRowProps) {
  const { accounts, client, notices } = connections
  const name = ACCOUNT_NAMES[provider]
  const { save, isSaving } = useListSaving(name, accounts.statuses, notices)
  const isConnected = account.connected
  // Being connected wins: needs_reauth changes the row just while the account is not connected.
  const isExpired = !isConnected && account.needs_reauth === true
  // Google can also be connected outside the desktop app; Microsoft cannot, and its button then
  // gives the reason.
  const mayConnect = provider === 'google' || isDesktopRuntime()

  const disconnect = () =>
    save(
      async () => {
        if (provider === 'google') await client.disconnectGoogleIntegration()
        else await client.disconnectMicrosoftIntegration()
        // This replaces the provider's whole entry, so the old email, scopes and dates go with it.
        accounts.show({ [provider]: { connected: false, provider } })
      },
      {
        done: `${name} disconnected.`,
        // Whatever failure comes, the outcome is taken as open, because the answer may have been
        // lost after the server had acted. The statuses then decide: connected being false there
        // means that the disconnect took effect.
        isUnknown: () => true,
        hasArrived: listShows(accounts.statuses, (now) => !now[provider].connected),
      },
    )

  return (
    <AppRow
      {...place}
      label={name}
      logoKey={provider === 'google' ? 'google' : 'outlook'}
      description={DESCRIPTIONS[provider]}
      status={
        isConnected ? (
          <AppStatus tone="good" detail={detailsOf(provider, account)}>
            Connected
          </AppStatus>
        ) : (
          isExpired && (
            <AppStatus
              tone="caution"
              detail="The stored connection is no longer valid. Reconnect to keep using it."
            >
              Reconnect required
            </AppStatus>
          )
        )
      }
      actions={
        <ConnectActions
          label={name}
          connectLabel={isConnected || isExpired ? null : 'Connect'}
          unavailable={mayConnect ? undefined : 'Available in the desktop app.'}
          isSaving={isSaving}
          onConnect={() => void accounts.connect(provider)}
          onDisconnect={isConnected ? disconnect : undefined}
        />
      }
    />
  )
}

/**
 * One fact to a line. The email uses || so that an empty text reads as Unknown too, not just a
 * missing one.
 */
const detailsOf = (provider: AccountProvider, account: IntegrationConnectionStatus) =>
  [
    `Linked email: ${account.email || 'Unknown'}`,
    `Scopes: ${scopeSummary(provider, account)}`,
    `Connected at: ${localTime(account.connected_at)}`,
  ].join('\n')
