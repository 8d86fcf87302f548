/*
 * Gathers the separate lists and statuses of connectable things into one flat list of entries with
 * a common key and isConnected. Each source is filtered by its own rule and then mapped to its
 * kind, which tells readers of an entry what other fields it carries. The sources keep a fixed
 * order here; useOrder sorts by connection later.
 */
import {
  type IntegrationConnectionStatus,
  type IntegrationSettingsStatus,
  isTelegramStatus,
  type ManagedMcpApp,
  type TelegramStatus,
  type WorkspaceApp,
} from '@renderer/services/loomwell/integrations/integrationRecords'
import type { AccountProvider } from '../accounts/createAccounts'

/** Something that people can connect. */
export type AppEntry = {
  /** Its name in links. */
  key: string
  isConnected: boolean
} & (
  | { kind: 'catalogue'; app: ManagedMcpApp }
  | { kind: 'telegram'; status: TelegramStatus }
  | { kind: 'account'; provider: AccountProvider; account: IntegrationConnectionStatus }
  | { kind: 'workspace'; app: WorkspaceApp }
)

/**
 * Null means not known yet and simply adds no entries, so a partial list can be drawn before
 * everything has loaded.
 */
interface Known {
  catalogue: readonly ManagedMcpApp[] | null
  statuses: IntegrationSettingsStatus | null
  workspaceApps: readonly WorkspaceApp[] | null
}

/** Without what the deployment does not offer, and without searches and pictures, which nobody connects. */
export function appEntries({ catalogue, statuses, workspaceApps }: Known): AppEntry[] {
  return [
    ...(catalogue ?? [])
      .filter(({ kind }) => kind !== 'search')
      .map((app) => ({
        kind: 'catalogue' as const,
        key: app.app_key,
        isConnected: Boolean(app.connection),
        app,
      })),
    ...telegramEntry(statuses?.telegram),
    ...accountEntry('google', statuses?.google),
    ...accountEntry('microsoft', statuses?.microsoft),
    ...(workspaceApps ?? [])
      .filter(({ kind }) => kind !== 'images')
      .map((app) => ({
        kind: 'workspace' as const,
        key: app.app_key || app.blueprint_id,
        isConnected: app.enabled,
        app,
      })),
  ]
}

function telegramEntry(status: unknown): AppEntry[] {
  // The status comes in as unknown, so the guard has to run before supported and configured can be
  // read.
  if (!isTelegramStatus(status) || !status.supported || !status.configured) return []
  return [{ kind: 'telegram', key: 'telegram', isConnected: status.connected, status }]
}

function accountEntry(
  provider: AccountProvider,
  account: IntegrationConnectionStatus | undefined,
): AppEntry[] {
  // Only an explicit false hides the account. One without the configured field is still listed.
  if (!account || account.configured === false) return []
  return [{ kind: 'account', key: provider, isConnected: account.connected, provider, account }]
}
