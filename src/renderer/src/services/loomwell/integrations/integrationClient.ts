/*
 * Turns method calls into named commands or HTTP routes on the transport and checks most answers
 * against the guards in `integrationRecords` before handing them on. The client keeps no state of
 * its own, so each read asks the deployment again. Connecting Google on the web takes two calls in
 * order: one for the address and claim, then the claim itself, repeated until the person has
 * finished.
 */
import { isRecord } from '@shared/json/records'
import { admit, admitRows } from '../invalidAnswer'
import { askOf, commandsOf, requestOf } from '../requestCommand'
import type { LoomwellTransport } from '../transport'
import {
  isAccountConnection,
  isConnectionOverview,
  isGoogleAuthUrl,
  isManagedApp,
  isTelegramConnection,
  isToolServer,
  isWorkspaceApp,
  type McpConnectionChange,
} from './integrationRecords'

/** One that an older deployment cannot connect. */
const UNKNOWN_ACCOUNT = { connected: false, configured: false }

/**
 * Derived from the returned object, so adding or changing a method below changes this type as
 * well.
 */
export type IntegrationClient = ReturnType<typeof createIntegrationClient>

/** The signed-in person's own connections to other services. */
export function createIntegrationClient(transport: LoomwellTransport) {
  // Puts the prefix before each name, so `mcp_connection_list` is sent as
  // `loomwell_mcp_connection_list`.
  const ask = commandsOf(transport.runCommand, 'loomwell_')
  const request = requestOf(transport)
  // The provider picks the route once, and the returned function takes the claim. The empty object
  // is for route parameters, of which this route has none.
  const claim = (provider: 'google' | 'microsoft') => async (claim_id: string) =>
    admit(
      await request(`POST /integrations/${provider}/claim`, {}, { claim_id }),
      isAccountConnection,
    )

  return {
    async getIntegrationSettingsStatus() {
      // Checked in two steps: `isConnectionOverview` requires both accounts, so the gaps must be
      // filled first, and that needs a record to read from.
      const answer = admit(await ask('integration_settings_status'), isRecord)
      // Defaults replace only a missing key; a null goes on to the full check as it is. The spread
      // below keeps the other keys, such as `telegram`.
      const { google = UNKNOWN_ACCOUNT, microsoft = UNKNOWN_ACCOUNT } = answer
      return admit({ ...answer, google, microsoft }, isConnectionOverview)
    },

    /** Where a web page sends the person, and the claim that it polls meanwhile. */
    createGoogleIntegrationAuthUrl: async () => {
      // `startGoogleIntegrationConnect` opens the returned address and retries the claim every 500
      // ms for up to five minutes.
      const wish = { intent: 'connect_claim', completion: 'browser_poll' }
      return admit(await request('POST /integrations/google/url', {}, wish), isGoogleAuthUrl)
    },
    exchangeGoogleIntegrationCode: (code: string, state: string) =>
      request('POST /integrations/google/exchange', {}, { code, state }),
    /** Fails with HTTP status 404 until the person has finished at the provider. */
    claimGoogleIntegration: claim('google'),
    claimMicrosoftIntegration: claim('microsoft'),
    // Like the other disconnecting and deleting methods, it passes the answer on unchecked, so
    // callers should read the status again for the new state.
    disconnectGoogleIntegration: () => ask('google_integration_disconnect'),
    disconnectMicrosoftIntegration: () => ask('microsoft_integration_disconnect'),

    /** The bot hands out both the number and the code, which works once. */
    connectTelegram: async (telegram_user_id: number, verification_code: string) =>
      admit(
        await request(
          'POST /integrations/telegram/connect',
          {},
          {
            telegram_user_id,
            verification_code,
          },
        ),
        isTelegramConnection,
      ),
    disconnectTelegram: () => request('DELETE /integrations/telegram'),

    listMcpConnections: async () => admitRows(await ask('mcp_connection_list'), isToolServer),
    createMcpConnection: async (payload: McpConnectionChange) =>
      admit(await ask('mcp_connection_create', { payload }), isToolServer),
    updateMcpConnection: async (connectionId: string, payload: McpConnectionChange) =>
      admit(await ask('mcp_connection_update', { connectionId, payload }), isToolServer),
    deleteMcpConnection: (connectionId: string) => ask('mcp_connection_delete', { connectionId }),
    // Goes through `askOf`, which takes the full command name, and works on a web page as well as
    // in the program.
    recheckMcpConnection: async (connectionId: string) =>
      admit(
        await askOf(transport)('loomwell_mcp_connection_check', { connectionId }),
        isToolServer,
      ),
    /** Only in the program: signs the person in to the server in their browser. */
    connectMcpDesktop: async (connectionId: string) =>
      admit(await ask('mcp_desktop_connect', { connectionId }), isToolServer),

    listManagedMcpApps: async () => admitRows(await ask('managed_mcp_app_list'), isManagedApp),
    connectManagedMcpApp: async (appKey: string) =>
      admit(await ask('managed_mcp_app_connect', { appKey }), isManagedApp),
    configureManagedGithubMcpToken: async (token: string) =>
      admit(await ask('managed_github_mcp_token', { token }), isManagedApp),
    disconnectManagedMcpApp: (appKey: string) => ask('managed_mcp_app_disconnect', { appKey }),

    listWorkspaceApps: async () => admitRows(await ask('workspace_app_list'), isWorkspaceApp),
    // Identified by `blueprint_id`, unlike the managed apps above, which go by `app_key`.
    toggleWorkspaceApp: async (blueprintId: string, enabled: boolean) =>
      admit(await ask('workspace_app_toggle', { blueprintId, enabled }), isWorkspaceApp),
  }
}
