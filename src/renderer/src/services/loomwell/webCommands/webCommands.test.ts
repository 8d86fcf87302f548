/*
 * Checks the web commands against a real local HTTP server, mostly by the requests that reach it.
 * Cases shared with the main process run here too, except for commands listed as different on the
 * web, which bring their own expectations. Further tests cover refusals, answers, errors and
 * aborted calls. All tests share one server and one `answer`, which are reset before each test.
 */
import { commandHandlers } from '@main/loomwellClient/commands'
import { commandCases, type CommandCase } from '@main/loomwellClient/testing/commandCases'
import {
  answerJson,
  startTestServer,
  type TestServer,
} from '@main/loomwellClient/testing/httpServer'
import type { JsonRecord } from '@shared/json/records'
import { testSession } from '@shared/testing/testSession'
import { systemClock } from '@shared/time/clock'
import { afterAll, beforeAll, beforeEach, expect, it } from 'vitest'
import { createLoomwellTransport, type WebCommands } from '../transport'
import { families, runWebCommand } from '.'
import {
  invokeAiProvidersBrowserCommand,
  invokeGoogleOAuthBrowserCommand,
  invokeMicrosoftOAuthBrowserCommand,
} from './administration'
import {
  invokeAgentCatalogBrowserCommand,
  invokeBackgroundRunBrowserCommand,
  invokeBuilderBrowserCommand,
} from './agents'
import { invokeChatBrowserCommand } from './chat'
import {
  invokeClassificationBrowserCommand,
  invokeHistoryBrowserCommand,
  invokeKnowledgeBrowserCommand,
} from './knowledge'
import { invokeScheduleBrowserCommand } from './workspace'

/**
 * Started once for all tests; its `origin` is known only after `beforeAll`, so tables built while
 * the tests are collected cannot use it.
 */
let server: TestServer
/**
 * What the server says to the next request. A test may change it between two calls.
 */
let answer: { status: number; body: unknown }
// The callback reads `answer` anew for each response, so a later assignment takes effect without a
// new server.
beforeAll(async () => {
  server = await startTestServer((response) => answerJson(response, answer.body, answer.status))
})
beforeEach(() => {
  // Tests compare the whole list or read its first entry, so requests of an earlier test would
  // break them.
  server.requests.length = 0
  // A new object each time, because some tests write to `answer.body`.
  answer = { status: 200, body: { name: 'answer' } }
})
afterAll(() => server.close())

/**
 * The base address ends in `/v1`, which is why the expected paths start with it, and those of the
 * builder chats with `/v1/v2/`.
 */
const transport = () =>
  createLoomwellTransport(testSession(`${server.origin}/v1`), {
    clock: systemClock,
    webCommands: runWebCommand,
  })
/**
 * Goes through the choice of a family, as a page does, with a new transport for each call.
 */
const run = (command: string, args: JsonRecord, signal?: AbortSignal) =>
  runWebCommand(transport(), command, args, signal)

/** Commands that a page sends otherwise than the main process; all others go out alike. */
// prettier-ignore
const webCases: CommandCase[] = [
  ['loomwell_knowledge_tree', {}, 'GET /v1/knowledge/tree?path=~%2Fraw&depth=1'],
  ['loomwell_knowledge_tree', { path: '/a/(b)', depth: 2, companyWide: true }, 'GET /v1/knowledge/tree?path=%2Fa%2F(b)&depth=2&companyWide=true'],
  ['loomwell_knowledge_search', {}, 'GET /v1/knowledge/search?q=&limit=20'],
  ['loomwell_knowledge_document_update_content', { path: 'a', content: 'x', revision: 'r' }, 'PUT /v1/knowledge/documents/a/update', { content: 'x', revision: 'r' }],
  ['loomwell_knowledge_document_brain_handoff', { path: '/a' }, 'POST /v1/knowledge/documents/brain-handoff', { path: '/a' }],
  ['loomwell_knowledge_document_conflict_get', { path: "a's", conflictId: 'c(1)/2' }, 'GET /v1/knowledge/documents/a%27s/conflicts/c(1)%2F2'],
  ['loomwell_knowledge_document_grant_delete', { path: 'a', grantId: 'g(1)' }, 'DELETE /v1/knowledge/documents/a/permissions/grants/g(1)'],
  ['loomwell_knowledge_folder_member_update', { folderId: 'f!', userId: "u's", role: 'reader' }, "PUT /v1/knowledge/folders/f!/members/u's", { role: 'reader' }],
  ['loomwell_document_image_link', { documentPath: 'a' }, 'POST /v1/knowledge/documents/a/images/link', {}],
  ['loomwell_knowledge_classification_get', { path: '/a//b' }, 'GET /v1/knowledge/classification?path=%2Fa%2F%2Fb'],
  ['loomwell_knowledge_classification_get', {}, 'GET /v1/knowledge/classification?path='],
  ['loomwell_knowledge_classification_set', { path: '../a', operationId: '' }, 'PUT /v1/knowledge/classification', { path: '../a', classification: null, expectedClassification: null }],
  ['loomwell_knowledge_classification_preflight', { rootPath: '/a' }, 'POST /v1/knowledge/classification/preflight', { rootPath: '/a', sampleLimit: 5 }],
  ['loomwell_knowledge_classification_bulk', { rootPath: 'a//b', classification: 'public', manifestHash: 'h' }, 'POST /v1/knowledge/classification/bulk', { rootPath: 'a//b', classification: 'public', manifestHash: 'h' }],
  ['loomwell_knowledge_classification_undo', { path: 'a//b', operationId: 'o' }, 'POST /v1/knowledge/classification/undo', { path: 'a//b', operationId: 'o' }],

  ['loomwell_chat_conversation_create', { message: 'Hi' }, 'POST /v1/chat-conversations', { message: 'Hi', approve_mode: 'auto_review' }],
  ['loomwell_chat_message_append', { conversationId: 'c', message: 'm' }, 'POST /v1/chat-conversations/c/messages', { message: 'm' }],
  ['loomwell_chat_conversation_update', { conversationId: 'c(1)', projectId: null }, 'PATCH /v1/chat-conversations/c%281%29', { project_id: null }],

  ['loomwell_agent_create', { body: { a: 1 }, payload: { b: 1 } }, 'POST /v1/agents', { a: 1 }],
  ['loomwell_agent_catalog_create', { payload: { b: 1 } }, 'POST /v1/agents'],
  ['loomwell_agent_draft_create', { selector: 's', payload: { b: 1 } }, 'POST /v1/agents/s/draft'],
  ['loomwell_agent_enable', { selector: 's', payload: { b: 1 } }, 'POST /v1/agents/s/enable'],
  ['loomwell_agent_delete', { selector: 's', body: { a: 1 } }, 'DELETE /v1/agents/s', { a: 1 }],
  ['loomwell_agent_draft_validate', { selector: 's', body: { a: 1 } }, 'POST /v1/agents/s/draft/validate', { a: 1 }],
  ...['loomwell_builder_chat_', 'loomwell_agent_builder_chat_'].flatMap((prefix): CommandCase[] => [
    [`${prefix}message`, { chatId: 'h', payload: { b: 1 } }, 'POST /v1/v2/agent-builder/chats/h/messages'],
    [`${prefix}stop`, { chatId: 'h', body: { a: 1 } }, 'POST /v1/v2/agent-builder/chats/h/stop', { a: 1 }],
    [`${prefix}events`, { chatId: 'h', afterSeq: '7', highWatermark: 9 }, 'GET /v1/v2/agent-builder/chats/h/events?after_seq=7'],
  ]),

  ['loomwell_admin_ai_default_model_set', { providerConfigId: null }, 'PATCH /v1/admin/ai-default-model', { provider_config_id: '', model: '' }],
  ['loomwell_admin_ai_image_model_set', { providerConfigId: 7, model: 'm' }, 'PATCH /v1/admin/ai-image-model', { provider_config_id: '7', model: 'm' }],
  ['loomwell_admin_ai_auto_review_set', { providerConfigId: 'p', model: 'm', veskEnabled: true }, 'PATCH /v1/admin/ai-auto-review', { provider_config_id: 'p', model: 'm' }],
  ['loomwell_admin_ai_provider_auto_review_ack', { id: 'x' }, 'PATCH /v1/admin/ai-providers/x/auto-review-ack', { acknowledged: false }],
  ['loomwell_admin_ai_provider_create', {}, 'POST /v1/admin/ai-providers', {}],
  ['loomwell_admin_ai_provider_update', { id: 'x' }, 'PATCH /v1/admin/ai-providers/x', {}],
  ['loomwell_admin_ai_provider_set_credential', { id: 'x' }, 'POST /v1/admin/ai-providers/x/credential', {}],
  ['loomwell_admin_ai_provider_model_create', { providerId: 'x' }, 'POST /v1/admin/ai-providers/x/models', {}],
  ['loomwell_admin_microsoft_oauth_save', {}, 'PUT /v1/admin/microsoft-oauth', {}],
  ['loomwell_admin_app_upsert', {}, 'POST /v1/admin/apps', {}],
  ['loomwell_admin_app_set_key', { appKey: 'k' }, 'POST /v1/admin/apps/k/key', {}],
  ['loomwell_admin_app_oauth_exchange', {}, 'POST /v1/admin/apps/oauth/exchange', {}],
  ['loomwell_admin_token_usage', { period: '', userId: 'u', sortBy: 'total cost' }, 'GET /v1/admin/token-usage?user_id=u&sort_by=total+cost'],

  ['loomwell_mcp_connection_create', {}, 'POST /v1/integrations/mcp', {}],
  ['loomwell_mcp_connection_update', { connectionId: 'x(1)' }, 'PATCH /v1/integrations/mcp/x%281%29', {}],
  ['loomwell_workspace_app_toggle', { blueprintId: 'b(1)' }, 'POST /v1/integrations/apps/b(1)/toggle', { enabled: false }],
  ['loomwell_pinned_apps_delete', { id: 'p(1)' }, 'DELETE /v1/pinned-applications/p(1)'],
  ['notifications.markRead', { id: 'a(1)' }, 'POST /v1/notifications/a(1)/read'],
  ['notifications.retract', { id: 'a(1)' }, 'POST /v1/notifications/a(1)/retract'],
  ['notifications.list', { limit: '', cursor: 'n 1', protocol: 3 }, 'GET /v1/notifications?status=unread&cursor=n%201&protocol=3'],
  ['schedules.create', {}, 'POST /v1/schedules', {}],
  ['schedules.update', { id: 's(1)' }, 'PATCH /v1/schedules/s(1)', {}],
]
/**
 * Commands whose shared cases are skipped, all of them and not just the one that differs. Saving
 * the Google settings is named by hand: its expected body holds the origin of the server, which
 * the table cannot know yet, so it has a test of its own.
 */
const differing = new Set(['loomwell_admin_google_oauth_save', ...webCases.map(([name]) => name)])
/**
 * `knows` can be taken out of its family because it is a closure and does not use `this`.
 */
const isRouted = (name: string) => families.some(({ knows }) => knows(name))
/**
 * Shared cases of commands that no family knows are dropped here; the test of refused commands
 * covers those names.
 */
const alike = commandCases.filter(([name]) => isRouted(name) && !differing.has(name))

// A case of three entries leaves `body` undefined, which stands for a request without one.
it.each([...alike, ...webCases])('%s %j', async (command, args, request, body) => {
  // Only the request counts here. The stock answer need not pass a parser such as `parseRun`, so a
  // rejection is let go.
  await Promise.allSettled([run(command, args)])
  // Comparing the whole list also proves that the command sent exactly one request.
  expect(server.requests.map(({ method, url }) => `${method} ${url}`)).toEqual([request])
  const [sent] = server.requests
  // The texts are compared, so the order of the keys matters: `{ provider_config_id: '7', model:
  // 'm' }` must be written in that order. An expected member that is undefined would vanish, as it
  // does in the request.
  expect(String(sent?.body)).toBe(body === undefined ? '' : JSON.stringify(body))
  // The health check is the one command expected to go out without a token.
  const isPublic = command === 'loomwell_health'
  expect(sent?.headers.authorization).toBe(isPublic ? undefined : 'Bearer token-0')
})

/** Their clients know how to do without the main process. */
// prettier-ignore
const ofClients = [
  'loomwell_auth_config', 'loomwell_auth_public_capability', 'loomwell_deployment_capabilities',
  'loomwell_auth_password_reset_request', 'loomwell_auth_password_reset_confirm',
  'loomwell_auth_login', 'loomwell_auth_google_url', 'loomwell_auth_google_poll',
  'loomwell_auth_register', 'loomwell_auth_register_verify', 'loomwell_auth_register_resend',
  'loomwell_auth_register_recover', 'loomwell_auth_refresh', 'loomwell_auth_logout',
  'loomwell_auth_update_current_user', 'loomwell_auth_set_chat_suggestions_enabled',
  'loomwell_auth_change_password', 'loomwell_knowledge_folders', 'loomwell_file_drop_status',
  'loomwell_chat_attachment_upload_from_image_url', 'loomwell_agent_commit_group_create',
  'loomwell_agent_commit_group_get', 'loomwell_mcp_connection_check',
  'loomwell_admin_ai_default_model_get', 'loomwell_admin_ai_provider_set_default',
  'loomwell_create_file_drop', 'loomwell_chat_attachment_upload',
  'loomwell_chat_attachment_upload_direct', 'loomwell_email_draft_attachment_upload',
  'loomwell_fetch_knowledge_asset_blob', 'loomwell_fetch_knowledge_asset_blob_for_download',
  'loomwell_fetch_knowledge_asset_blob_by_id',
]

// Guards the list of commands that the web leaves to their clients: a handler of the main process
// must either be known to a family or stand in `ofClients`.
it('runs every command but those of clients that know how to do without the main process', async () => {
  const refused = Object.keys(commandHandlers).filter((name) => !isRouted(name))
  const hint = 'A new command fails on the web until a family here knows its name.'
  // Arrays are compared in order, so a new entry in `ofClients` must stand where `commandHandlers`
  // has it.
  expect(refused, hint).toEqual(ofClients)
  for (const name of refused) {
    // No family knows these names, so the refusal comes from the workspace family, the fallback.
    await expect(run(name, {})).rejects.toThrow(`Unsupported command for web runtime: ${name}`)
  }
  // Checked after the loop, so it covers all the refused commands at once.
  expect(server.requests).toEqual([])
})

// The workspace family is absent because it knows `loomwell_health`, the command used to provoke
// the refusals.
it.each<[family: WebCommands, refusal: string]>([
  [invokeKnowledgeBrowserCommand, 'Unsupported knowledge command: '],
  [invokeHistoryBrowserCommand, 'Unsupported history command: '],
  [invokeClassificationBrowserCommand, 'Unsupported classification command: '],
  [invokeChatBrowserCommand, 'Unsupported command for web runtime: '],
  [invokeAgentCatalogBrowserCommand, 'Unknown Agent command: '],
  [invokeBuilderBrowserCommand, 'Unknown Builder command: '],
  [invokeBackgroundRunBrowserCommand, 'Unknown background Run command: '],
  [invokeScheduleBrowserCommand, 'Unsupported Schedule command for web runtime: '],
  [invokeAiProvidersBrowserCommand, 'Unsupported AI provider command: '],
  [invokeGoogleOAuthBrowserCommand, 'Unsupported Google OAuth command: '],
  [invokeMicrosoftOAuthBrowserCommand, 'Unsupported Microsoft OAuth command: '],
])('%# refuses the commands of others in its own words', async (family, refusal) => {
  // Calls the family directly; `runWebCommand` would find the workspace family and send the
  // request.
  const sent = family(transport(), 'loomwell_health', {})
  await expect(sent).rejects.toThrow(`${refusal}loomwell_health`)
})

// A family does know these two, so they fail with a reason of their own instead of the general
// refusal for unknown names.
it.each([
  [
    'loomwell_workspace_app_oauth_desktop_connect',
    'Workspace App OAuth desktop connect is only available in the desktop app.',
  ],
  ['loomwell_mcp_desktop_connect', 'MCP OAuth is only available in the desktop app.'],
])('%s stays with the program', async (command, refusal) => {
  await expect(run(command, {})).rejects.toThrow(refusal)
})

// The `redirect_uri` of the caller is replaced and the rest of the body kept: `x` becomes the
// callback address under the origin of the server.
it('sends people whom Google signed in back to the deployment of the page', async () => {
  await run('loomwell_admin_google_oauth_save', { body: { client_id: 'c', redirect_uri: 'x' } })
  // Parsed before comparing, so here the order of the keys does not matter.
  expect(JSON.parse(String(server.requests[0]?.body))).toEqual({
    client_id: 'c',
    redirect_uri: `${server.origin}/v1/integrations/google/callback`,
  })
})

it('answers what the deployment says, also where the main process keeps it to itself', async () => {
  // The body comes back whole, as the server sent it.
  expect(await run('loomwell_google_integration_disconnect', {})).toEqual(answer.body)
  answer.body = { applications: ['pinned'] }
  // The list is taken out of its wrapper: `{ applications: ['pinned'] }` becomes `['pinned']`.
  expect(await run('loomwell_pinned_apps_list', {})).toEqual(['pinned'])
  // Replaces the status as well; the assignment above changed only the body.
  answer = { status: 404, body: {} }
  // Deleting a pinned application that is not there resolves to undefined instead of rejecting.
  expect(await run('loomwell_pinned_apps_delete', { id: 'p' })).toBeUndefined()
})

it('refuses a path before any request, as a failed request', async () => {
  // The path `a/../b` fails while the request is being built, yet callers get the same kind of
  // error as from the network. Its `httpStatus` is 0 because there was no response.
  await expect(run('loomwell_read_document_by_path', { path: 'a/../b' })).rejects.toMatchObject({
    name: 'LoomwellHttpError',
    message: 'Dot path segments are not allowed',
    code: 'invalid_path',
    httpStatus: 0,
  })
  // Proves that the path was refused before anything was sent.
  expect(server.requests).toEqual([])
})

// Compares a command that has `endsWithCaller` with one that lacks it, both given the same signal.
it('ends the few requests that their caller can call back', async () => {
  // Aborted from the start, so the outcome does not depend on timing.
  const gone = AbortSignal.abort()
  const args = { conversationId: 'c' }
  await expect(run('loomwell_chat_conversation_get', args, gone)).rejects.toMatchObject({
    name: 'AbortError',
  })
  // Without the rule the signal is not passed on, so this request runs to its end and gives its
  // answer.
  expect(await run('loomwell_chat_conversation_compact', args, gone)).toEqual(answer.body)
})
