/*
 * Maps command names to REST calls for a user's connections: the method and path stand in `call`,
 * and rows that send JSON build it from the command's arguments in `body`. The table is spread
 * into `commandCalls`, where `changesPages` reads the method back out of `call`. Rows that do not
 * begin with GET therefore count as changing pages, the check of a connection included, since none
 * here sets `changesNoPage`.
 */
import type { JsonRecord } from '../../json/records'
import { nothing, type CommandCalls } from './call'

/**
 * Sends the caller's `payload` as it is; arguments beside it, such as `connectionId` for the path,
 * stay out of the body.
 */
const payload = (args: JsonRecord) => args.payload

/** The signed-in user's own connections. */
export const integrationCalls = {
  loomwell_integration_settings_status: { call: 'GET /integrations/status' },

  loomwell_google_integration_status: { call: 'GET /integrations/google' },
  loomwell_google_integration_disconnect: {
    call: 'DELETE /integrations/google',
    result: nothing,
  },
  loomwell_microsoft_integration_status: { call: 'GET /integrations/microsoft' },
  loomwell_microsoft_integration_disconnect: {
    call: 'DELETE /integrations/microsoft',
    result: nothing,
  },
  loomwell_slack_connection_status: { call: 'GET /integrations/slack/status' },
  loomwell_slack_configure_bot_token: {
    call: 'POST /integrations/slack/bot-token',
    // The deployment's member is `bot_token`, so the argument is renamed here.
    body: ({ label, botToken }) => ({ label, bot_token: botToken }),
  },

  loomwell_mcp_connection_list: { call: 'GET /integrations/mcp' },
  loomwell_mcp_connection_create: { call: 'POST /integrations/mcp', body: payload },
  loomwell_mcp_connection_update: {
    call: 'PATCH /integrations/mcp/{connectionId}',
    body: payload,
  },
  loomwell_mcp_connection_delete: {
    call: 'DELETE /integrations/mcp/{connectionId}',
    goneIsDone: true,
    result: nothing,
  },
  loomwell_mcp_connection_check: { call: 'POST /integrations/mcp/{connectionId}/check' },

  loomwell_managed_mcp_app_list: { call: 'GET /integrations/mcp/apps' },
  loomwell_managed_mcp_app_connect: { call: 'POST /integrations/mcp/apps/{appKey}' },
  loomwell_managed_mcp_app_disconnect: {
    call: 'DELETE /integrations/mcp/apps/{appKey}',
    goneIsDone: true,
    result: nothing,
  },
  loomwell_managed_github_mcp_token: {
    call: 'POST /integrations/mcp/apps/github/token',
    body: ({ token }) => ({ token }),
  },

  loomwell_workspace_app_list: { call: 'GET /integrations/apps' },
  loomwell_workspace_app_toggle: {
    call: 'POST /integrations/apps/{blueprintId}/toggle',
    // With `blueprintId` 'b1' and `enabled` false the body is { enabled: false }; the identifier
    // belongs to the path.
    body: ({ enabled }) => ({ enabled }),
  },
} satisfies CommandCalls
