/*
 * Runs the command handlers by name against a real HTTP server on this machine and checks both
 * what goes over the wire and what the caller gets back. `run` fills in a token and a base address
 * and calls the handler, the server records the request, and the replaceable `answer` function
 * decides the reply. The request log and `answer` are shared by the tests here and are reset
 * before each one, so a test that needs another reply assigns `answer` before the call it is meant
 * for. Tables cover the plain calls, the refusals and the forms, while single tests cover
 * timeouts, odd replies and callbacks.
 */
import type { JsonRecord } from '@shared/json/records'
import { createTestClock } from '@shared/testing/testClock'
import { UNDRAWABLE_TYPE } from '@shared/undrawable'
import { mkdtemp, rm, writeFile } from 'node:fs/promises'
import type { ServerResponse } from 'node:http'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, beforeEach, expect, it, vi } from 'vitest'
import { commandCases, silentCommands } from '../testing/commandCases'
import { answerJson, startTestServer, type TestServer } from '../testing/httpServer'
import { commandHandlers, type CommandContext } from './index'

const ANSWER = { applications: ['pinned'], name: 'answer' }
/**
 * Commands that must go out without a token. The lookahead takes the auth commands that begin with
 * update, set or change out again, so `loomwell_auth_update_current_user` still has to carry its
 * Bearer header.
 */
const PUBLIC = /^loomwell_(health|deployment_capabilities|auth_(?!update|set|change))/

let server: TestServer
let answer: (response: ServerResponse) => void
beforeAll(async () => {
  // The arrow looks `answer` up at the time of a request. Passing `answer` itself would hand over
  // its value at this moment, when it is still unset, and later assignments would have no effect.
  server = await startTestServer((response) => answer(response))
})
beforeEach(() => {
  // Emptied in place, because the server keeps pushing into this same array; a new array would
  // stay empty.
  server.requests.length = 0
  answer = (response) => answerJson(response, ANSWER)
})
afterAll(() => server.close())

/**
 * `args` and `context` are spread after the defaults, so a case can override the token or the base
 * address, or add a clock or a callback.
 */
const run = async (command: string, args: JsonRecord, context: Partial<CommandContext> = {}) => {
  const handler = commandHandlers[command]
  if (!handler) throw new Error(`There is no command ${command}.`)
  return handler({ accessToken: 'token', ...args }, { baseUrl: `${server.origin}/v1`, ...context })
}
/**
 * Lists the recorded requests in order, for example `POST /v1/file-drops`. An empty list means
 * that nothing reached the server.
 */
const seen = () => server.requests.map(({ method, url }) => `${method} ${url}`)

it('knows 192 commands by their exact names', () => {
  const families = {
    auth: /^loomwell_(health|deployment_capabilities|auth_.*)$/,
    documents: /^loomwell_(read_document_.*|knowledge_(tree|search|document_.*))$/,
    knowledge:
      /^loomwell_(knowledge_(folder|classification).*|pinned_apps_.*|fetch_.*|.*file_drop.*)$/,
    chat: /^loomwell_(chat_(reasoning|conversation|project|message)_.*|auto_review_status)$/,
    attachments: /^loomwell_(chat_attachment|document_image|email_draft)_.*$/,
    agents: /^loomwell_(agent|builder_chat|background_run)_.*$/,
    integrations:
      /^loomwell_(integration|admin|google|microsoft|slack|mcp|managed|workspace_app)_.*$/,
    notifications: /^(notifications|schedules)\./,
  }
  const names = Object.keys(commandHandlers)
  const count = (family: RegExp) => names.filter((name) => family.test(name)).length
  // The counts follow the order of `families` and add up to 192, the number of names. A new
  // command therefore has to raise the count of its family as well as the total, and a name that
  // fits no family makes the two disagree.
  expect(Object.values(families).map(count)).toEqual([18, 18, 21, 16, 7, 50, 52, 10])
  expect(names).toHaveLength(192)
})

it.each(commandCases)('%s %j', async (command, args, request, body) => {
  const result = await run(command, args)
  // Comparing the whole list also proves that the command made exactly one request.
  expect(seen()).toEqual([request])
  const [sent] = server.requests
  // The body is compared as text, so the order of its keys counts too. A row without a body
  // expects that no bytes were sent.
  expect(String(sent?.body)).toBe(body === undefined ? '' : JSON.stringify(body))
  expect(sent?.headers.authorization).toBe(PUBLIC.test(command) ? undefined : 'Bearer token')
  // The server replies with `ANSWER` here as well, so `undefined` shows that the command dropped
  // an answer it did receive.
  if (silentCommands.includes(command)) expect(result).toBeUndefined()
})

it('covers every command that is one call', () => {
  const tested = new Set(commandCases.map(([command]) => command))
  // A command added without a row in the table turns up in this list and fails the test. The order
  // matters too: it is the order in which the handler record was put together.
  expect(Object.keys(commandHandlers).filter((name) => !tested.has(name))).toEqual([
    'loomwell_deployment_capabilities',
    'loomwell_create_file_drop',
    'loomwell_chat_attachment_upload',
    'loomwell_chat_attachment_upload_direct',
    'loomwell_email_draft_attachment_upload',
    'loomwell_document_image_upload',
  ])
})

/**
 * The undefined status tells that no HTTP answer stood behind the refusal.
 */
const INVALID_PATH = { name: 'LoomwellClientError', code: 'invalid_path', status: undefined }
const refused = (message: string, code = 'backend_error') => ({
  name: 'LoomwellClientError',
  code,
  message,
  status: undefined,
})
/**
 * The two bytes are the text `hi`, which `sentFile` expects to find in the form.
 */
const file = { name: 'a.txt', contentType: 'text/plain', bytes: [104, 105] }

// Each row gives a command, bad arguments and the fields that its error must have. A required text
// that is missing shows up as a plain `TypeError`, while a bad path or identifier is a client
// error with the code `invalid_path`. One bad file refuses a whole drop: the entry named ' ' stops
// the good file before it as well.
it.each<[command: string, args: JsonRecord, failure: object]>([
  ['loomwell_read_document_by_path', { path: '/a' }, INVALID_PATH],
  ['loomwell_knowledge_classification_set', { path: 'a/../b' }, INVALID_PATH],
  ['loomwell_fetch_knowledge_asset_blob', { path: '/a' }, INVALID_PATH],
  ['loomwell_read_document_by_path', {}, { name: 'TypeError' }],
  ['loomwell_knowledge_search', {}, { name: 'TypeError' }],
  // An identifier that would turn the address into that of another endpoint
  ['loomwell_agent_delete', { selector: '..' }, INVALID_PATH],
  ['loomwell_agent_delete', {}, INVALID_PATH],
  ['loomwell_chat_conversation_delete', { conversationId: '' }, INVALID_PATH],
  ['loomwell_read_document_by_id', { documentId: '.' }, INVALID_PATH],
  ['loomwell_fetch_knowledge_asset_blob_by_id', { assetId: '..' }, INVALID_PATH],
  [
    'loomwell_email_draft_attachment_upload',
    { file, conversationId: '..', draftId: 'd', expectedRevision: 'r', idempotencyKey: 'k' },
    INVALID_PATH,
  ],
  // What belongs to another deployment
  [
    'loomwell_deployment_capabilities',
    { baseUrl: 'http://127.0.0.1:1/v1' },
    { name: 'Error', message: 'Deployment capability origin changed.' },
  ],
  ['loomwell_deployment_capabilities', {}, { name: 'TypeError' }],
  [
    'loomwell_chat_attachment_upload',
    { file, baseUrl: 'https://other.example' },
    refused('The destination Deployment changed before the Chat attachment was uploaded.'),
  ],
  // Missing payloads
  [
    'loomwell_fetch_knowledge_asset_blob',
    { path: 'a', accessToken: '' },
    refused('Access token required', 'unauthorized'),
  ],
  [
    'loomwell_create_file_drop',
    { files: [file, { name: ' ', bytes: [] }] },
    refused('Upload requires a named file payload.', 'validation_failed'),
  ],
  [
    'loomwell_chat_attachment_upload',
    {},
    refused('Chat attachment upload requires a file payload.'),
  ],
  [
    'loomwell_email_draft_attachment_upload',
    {},
    refused('Email attachment upload requires a file payload.'),
  ],
  [
    'loomwell_email_draft_attachment_upload',
    { file, conversationId: 'c', draftId: 'd', idempotencyKey: 'k' },
    refused('Email attachment upload is missing draft metadata.'),
  ],
  [
    'loomwell_document_image_upload',
    { documentPath: 'a' },
    refused('Document image upload requires a file payload.'),
  ],
  ['loomwell_document_image_upload', { documentPath: '/a' }, INVALID_PATH],
  [
    'loomwell_document_image_link',
    { documentPath: 'a', assetId: ' ' },
    refused('Document image link requires an asset id.'),
  ],
  [
    'loomwell_chat_attachment_upload_from_image_url',
    { url: ' ' },
    refused('Attaching an image requires a source url.'),
  ],
  [
    'loomwell_chat_attachment_upload_direct',
    { filePath: '/a.txt' },
    refused('Direct chat attachment upload requires a file path and filename.'),
  ],
  [
    'loomwell_chat_attachment_upload_direct',
    { filePath: '/a.pdf', filename: 'a.txt' },
    refused('The upload source path and filename extensions do not match.'),
  ],
])('%s refuses %j without a request', async (command, args, failure) => {
  await expect(run(command, args)).rejects.toMatchObject(failure)
  // A command that sent its request first and failed afterwards could still pass the check above,
  // so the empty log is what proves the order.
  expect(seen()).toEqual([])
})

/**
 * A text part as it looks once the test below has folded its line breaks into bars. A file part
 * has one bar more, for its Content-Type line.
 */
const field = (name: string, value: string) => `form-data; name="${name}"|${value}`
const sentFile = (name: string) =>
  `form-data; name="${name}"; filename="a.txt"|Content-Type: text/plain|hi`

// The last column is the `Idempotency-Key` header, which is expected for document images alone;
// the chat and email uploads carry their key as a form field. The rows also fix how values are
// cleaned: a blank `destinationPath` yields no part, a missing scope becomes `private`, the
// identifier `c/1` stays one segment as `c%2F1`, and the path `a/ b` becomes `a/b`.
it.each<[command: string, args: JsonRecord, request: string, parts: string[], key?: string]>([
  [
    'loomwell_create_file_drop',
    { files: [file, file], destinationPath: ' ', classification: 'open' },
    'POST /v1/file-drops',
    [
      sentFile('files'),
      sentFile('files'),
      field('scope', 'private'),
      field('classification', 'open'),
    ],
  ],
  [
    'loomwell_chat_attachment_upload',
    { file, idempotencyKey: 'k' },
    'POST /v1/chat/uploads',
    [sentFile('file'), field('idempotency_key', 'k')],
  ],
  [
    'loomwell_email_draft_attachment_upload',
    { file, conversationId: 'c/1', draftId: 'd', expectedRevision: 'r', idempotencyKey: 'k' },
    'POST /v1/chat-conversations/c%2F1/email-drafts/d/attachments',
    [sentFile('file'), field('expectedRevision', 'r'), field('idempotencyKey', 'k')],
  ],
  [
    'loomwell_document_image_upload',
    { file, documentPath: 'a/ b', idempotencyKey: 'k' },
    'POST /v1/knowledge/documents/a/b/images',
    [sentFile('file')],
    'k',
  ],
  [
    'loomwell_document_image_upload',
    { file, documentPath: 'a' },
    'POST /v1/knowledge/documents/a/images',
    [sentFile('file')],
  ],
])('%s sends its form', async (command, args, request, parts, key) => {
  const onUploadProgress = vi.fn()
  const result = await run(command, { ...args, uploadId: 'u1' }, { onUploadProgress })
  expect(seen()).toEqual([request])
  const [sent] = server.requests
  // Cuts the body at its boundary lines, the closing one with its extra dashes included. The
  // filter drops the empty pieces before the first boundary and after the last.
  const sections = String(sent?.body)
    .split(/--+LoomwellFormBoundary\w+(?:--)?\r\n/)
    .filter(Boolean)
  // Folds each run of line breaks into one bar, so `Content-Disposition: form-data; name="scope"`,
  // a blank line and `private` become `form-data; name="scope"|private`.
  expect(
    sections.map((section) =>
      section
        .trim()
        .replace('Content-Disposition: ', '')
        .replace(/(\r\n)+/g, '|'),
    ),
  ).toEqual(parts)
  expect(sent?.headers).toMatchObject({ authorization: 'Bearer token' })
  expect(sent?.headers['idempotency-key']).toBe(key)
  expect(onUploadProgress).toHaveBeenLastCalledWith(expect.objectContaining({ phase: 'done' }))
  // The chat upload alone adds a status to the answer; the other forms return it as it came.
  expect(result).toEqual(
    command === 'loomwell_chat_attachment_upload' ? { ...ANSWER, status: 'ready' } : ANSWER,
  )
})

it('streams a picked file to storage and calls it ready', async () => {
  const directory = await mkdtemp(join(tmpdir(), 'loomwell-command-'))
  // The extensions `.TXT` and `.txt` differ in case only, so this run also shows that the
  // comparison of extensions ignores case.
  const filePath = join(directory, 'Report.TXT')
  await writeFile(filePath, 'content')
  // One reply serves all three requests. The storage address points back at this server so that
  // the PUT appears in the same log.
  answer = (response) =>
    answerJson(response, { file_id: 'f', upload_url: `${server.origin}/storage` })
  const result = await run('loomwell_chat_attachment_upload_direct', {
    filePath,
    filename: 'r.txt',
  })
  await rm(directory, { recursive: true })
  expect(result).toMatchObject({ file_id: 'f', status: 'ready' })
  expect(seen()).toEqual([
    'POST /v1/files/uploads',
    'PUT /storage',
    'POST /v1/files/uploads/f/complete',
  ])
})

it('answers what each caller reads', async () => {
  expect(await run('loomwell_pinned_apps_list', {})).toEqual(['pinned'])
  expect(await run('loomwell_chat_attachment_upload_from_image_url', { url: 'u' })).toEqual({
    ...ANSWER,
    status: 'ready',
  })
  // An answer without content gives null where the value is passed on as it is, but a `TypeError`
  // where a list has to be taken out of it.
  answer = (response) => response.writeHead(204).end()
  expect(await run('loomwell_chat_project_list', {})).toBeNull()
  await expect(run('loomwell_pinned_apps_list', {})).rejects.toThrow(TypeError)
  // Deleting what is already gone counts as done, whereas a 403 stays a failure.
  answer = (response) => answerJson(response, {}, 404)
  expect(await run('loomwell_pinned_apps_delete', { id: 'p' })).toBeUndefined()
  answer = (response) => answerJson(response, {}, 403)
  await expect(run('loomwell_pinned_apps_delete', { id: 'p' })).rejects.toMatchObject({
    code: 'unauthorized',
  })
})

// Of these answers only `healthy` is ok, and a blank one reads as `unknown` instead of failing to
// parse.
it.each([
  ['{"status":"healthy"}', { ok: true, status: 'healthy' }],
  ['{"status":"degraded"}', { ok: false, status: 'degraded' }],
  [' ', { ok: false, status: 'unknown' }],
])('reads the health answer %j', async (text, health) => {
  answer = (response) => response.end(text)
  expect(await run('loomwell_health', {})).toEqual({
    ...health,
    baseUrl: `${server.origin}/v1`,
    root: '',
  })
  expect(server.requests[0]?.headers['content-type']).toBeUndefined()
})

it('tells a silent deployment from an unreachable one', async () => {
  const clock = createTestClock()
  // The reply never comes and the connection stays open, so only the time limit can end this call.
  answer = () => {}
  const silent = run('loomwell_health', {}, { clock })
  // The expectation is attached before the clock moves, so that the rejection already has a
  // handler when it happens.
  const outcome = expect(silent).rejects.toMatchObject(refused('Loomwell request timed out'))
  // Time may pass only once the request has arrived; otherwise the limit could strike before the
  // deployment had a chance to be silent.
  await vi.waitFor(() => expect(seen()).toHaveLength(1))
  await clock.advance(5000)
  await outcome
  // No test clock here: this call has to fail by itself, with a message other than that of the
  // timeout.
  const unreachable = run('loomwell_health', { baseUrl: 'http://127.0.0.1:9' })
  await expect(unreachable).rejects.toThrow(/^Loomwell health check failed: /)
})

it.each([
  [200, 'Loomwell health check failed: The answer is too long.'],
  [500, 'Loomwell request failed'],
])('reads no answer without an end, of status %d', async (status, message) => {
  // Five million characters are written but the response is never ended, so the command can settle
  // only if it stops reading on its own. Without that the test would hang.
  answer = (response) => response.writeHead(status).write('x'.repeat(5e6))
  await expect(run('loomwell_health', {})).rejects.toThrow(message)
})

it('tells with which status a web site answers that is no deployment', async () => {
  // The body is HTML and not JSON, and the status must still reach the caller.
  for (const status of [403, 404]) {
    answer = (response) => response.writeHead(status).end('<h1>Not here</h1>')
    await expect(run('loomwell_health', {})).rejects.toMatchObject({ status })
  }
})

it('asks the capabilities of the deployment that the window means', async () => {
  // The argument holds just the origin, yet the request goes to the address under `/v1`.
  await run('loomwell_deployment_capabilities', { baseUrl: server.origin })
  expect(seen()).toEqual(['GET /v1/deployment/capabilities'])
  expect(server.requests[0]?.headers.authorization).toBeUndefined()
})

it('reports a changed profile to the session of its token, and only a changed one', async () => {
  const onCurrentUserUpdated = vi.fn()
  await run('loomwell_auth_update_current_user', { fullName: 'Ann' }, { onCurrentUserUpdated })
  // The callback gets the token that the call was made with, which tells its receiver whose record
  // this is.
  expect(onCurrentUserUpdated.mock.calls).toEqual([['token', ANSWER]])
  answer = (response) => answerJson(response, {}, 422)
  await expect(
    run('loomwell_auth_set_chat_suggestions_enabled', {}, { onCurrentUserUpdated }),
  ).rejects.toMatchObject({ status: 422 })
  // Still the one call from the first command: the 422 reported nothing.
  expect(onCurrentUserUpdated).toHaveBeenCalledTimes(1)
})

it('hands on a drawing that no window could show under a type that no page takes for a picture', async () => {
  answer = (response) => response.setHeader('Content-Type', 'image/svg+xml').end('<svg/>')
  const assetIf = async (isQuick: boolean) => {
    const context = { canBeDrawn: () => Promise.resolve(isQuick) }
    return run('loomwell_fetch_knowledge_asset_blob_by_id', { assetId: 'a' }, context)
  }
  const bytes = new Uint8Array(Buffer.from('<svg/>'))
  // The bytes are the same in both cases; only the content type depends on `canBeDrawn`.
  expect(await assetIf(true)).toMatchObject({ bytes, contentType: 'image/svg+xml' })
  expect(await assetIf(false)).toMatchObject({ bytes, contentType: UNDRAWABLE_TYPE })
})
