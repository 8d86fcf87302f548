/*
 * Defines the families for connected services, pinned applications, notifications, administration
 * and schedules. Most commands follow the shared table, with `{}` for a missing body or payload. A
 * few run functions of their own, and two of those only refuse.
 */
import { formQuery, type Args } from '@shared/loomwellProtocol'
import { commandCalls, nonEmptyText, unlessEmpty } from '@shared/loomwellProtocol/commands'
import { fetchLoomwellHealth } from '../health'
import { commandFamily, type WebRules } from './family'

const keepsMarks: WebRules = { keepsMarks: true }
/**
 * Kept at hand because the web rule wraps the query of this call.
 */
const notificationList = commandCalls['notifications.list']

/**
 * The rejection is created when the command runs, not when the table is built.
 */
const onlyInTheProgram = (what: string) => () =>
  Promise.reject(new Error(`${what} is only available in the desktop app.`))

/** Connections to other services, pinned applications, the inbox, and reports for administrators. */
export const invokeWorkspaceBrowserCommand = commandFamily({
  names:
    /^loomwell_(integration_settings|(google|microsoft)_integration|slack|mcp_connection(?!_check)|managed|workspace_app|admin_(app|search_providers|image_providers)|agent_run|pinned_apps)(_|$)|^notifications\./,
  refusal: 'Unsupported command for web runtime: ',
  rules: { defaults: { body: {}, payload: {} } },
  differences: {
    loomwell_workspace_app_toggle: {
      keepsMarks: true,
      // A missing `enabled` goes out as `false`.
      body: ({ enabled }) => ({ enabled: Boolean(enabled) }),
    },
    loomwell_pinned_apps_delete: keepsMarks,
    'notifications.markRead': keepsMarks,
    'notifications.retract': keepsMarks,
    'notifications.list': {
      // An empty `limit` counts as missing; the shared query then handles the rest.
      query: ({ limit, ...args }) => notificationList.query({ ...args, limit: unlessEmpty(limit) }),
    },
  },
  others: {
    loomwell_health: fetchLoomwellHealth,
    // The name pattern does not cover this name; the entry alone makes it known. With `no-store`
    // the browser keeps its HTTP cache out of it.
    loomwell_admin_token_usage: (transport, args) =>
      transport.fetchLoomwellJson(tokenUsagePath(args), { cache: 'no-store' }),
    loomwell_workspace_app_oauth_desktop_connect: onlyInTheProgram(
      'Workspace App OAuth desktop connect',
    ),
    loomwell_mcp_desktop_connect: onlyInTheProgram('MCP OAuth'),
  },
})

export const invokeScheduleBrowserCommand = commandFamily({
  names: /^schedules\./,
  refusal: 'Unsupported Schedule command for web runtime: ',
  rules: { keepsMarks: true, defaults: { payload: {} } },
})

/**
 * Empty members are left out: an empty `period` with `userId` `u` and `sortBy` `total cost` gives
 * `?user_id=u&sort_by=total+cost`.
 */
type TokenUsageQuery = Args<'period' | 'userId' | 'sortBy' | 'sortOrder'>

/** Where the report of used tokens is read, by the members that are given. */
const tokenUsagePath = ({ period, userId, sortBy, sortOrder }: TokenUsageQuery): string =>
  '/admin/token-usage' +
  formQuery({
    period: nonEmptyText(period),
    user_id: nonEmptyText(userId),
    sort_by: nonEmptyText(sortBy),
    sort_order: nonEmptyText(sortOrder),
  })
