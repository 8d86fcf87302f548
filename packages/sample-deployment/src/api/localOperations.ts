/*
 * Lets a connected computer fetch the operations queued for its folder, report how they went, and
 * exchange files with the spaces. The state of an operation is held by `localOperations`. Each
 * step goes there with the operation id, the host token and the proof from the claim, bundled by
 * `callOf`. The copy routes ask `underway` for the running operation and take paths and hashes
 * from its recorded arguments, not from the request. Both directions exist as base64 in JSON and
 * as a raw stream for larger files.
 */
import { getMimeType } from 'hono/utils/mime'
import { z } from 'zod'
import { requireWritableFolder } from '../data/knowledge/relocation.ts'
import { nameOf, parentOf } from '../data/knowledge/nodes.ts'
import type { OperationCall } from '../data/localOperations.ts'
import type { Person } from '../data/people.ts'
import { isTextName } from '../data/uploads.ts'
import { MAX_SENT_BYTES } from '../http/body.ts'
import { ApiError, notFound } from '../http/errors.ts'
import type { Call, Routes } from '../http/routes.ts'
import { wholeNumber } from '../http/schemas.ts'
import { sha256 } from '../sha256.ts'
import type { World } from '../world.ts'

const OPERATION = '/local-bridge/operations/:operationId'
const PAGE = 50
/** Larger files travel as a stream. */
const MAX_INLINE_BYTES = 8 * 1024 ** 2

/**
 * An answer that the computer can pass on as the outcome, sent as an ordinary response and not as
 * an HTTP error.
 */
const refusal = (code: string) => ({ ok: false, code })

const toLocal = z.looseObject({ source_path: z.string(), expected_sha256: z.string() })
const toSpace = z.looseObject({
  destination_path: z.string(),
  expected_sha256: z.string(),
  classification: z.enum(['public', 'internal', 'confidential']),
})

/** What agents have computers do in connected folders, and the files that go to and fro. */
export function localOperationRoutes({ signedIn }: Routes, { data }: World) {
  const { chats, knowledge, localConnections, localOperations, localOutputs } = data

  signedIn.get(
    '/local-bridge/conversations/:conversationId/operations',
    { query: z.strictObject({ after: wholeNumber.optional() }) },
    ({ header, param, query, user }) => {
      const { id } = chats.conversation(param('conversationId'), user)
      const connection = localConnections.get(id)
      if (!connection || header('x-local-host-token') !== connection.host_token) {
        throw notFound('No folder of this computer is connected')
      }
      // The cursor is an offset. With 120 operations the pages start at 0, 50 and 100, and the
      // last has no next cursor. Exactly 50 operations fit on one page.
      const { after = 0 } = query
      const all = localOperations.of(connection)
      const has_more = all.length > after + PAGE
      const next_cursor = has_more ? String(after + PAGE) : null
      return { items: all.slice(after, after + PAGE), has_more, next_cursor }
    },
  )

  const proven = z.strictObject({ proof: z.string().regex(/^[\w-]{43}$/) })
  const callOf = ({ header, param }: Call, proof: string): OperationCall => ({
    id: param('operationId'),
    proof,
    hostToken: header('x-local-host-token'),
  })
  signedIn.post(`${OPERATION}/claim`, { body: proven }, (call) =>
    localOperations.claim(callOf(call, call.body.proof)),
  )
  signedIn.post(`${OPERATION}/start`, { body: proven }, (call) =>
    localOperations.start(callOf(call, call.body.proof)),
  )
  // `null` says that the computer cannot tell how the operation ended.
  signedIn.post(`${OPERATION}/uncertain`, { body: proven }, (call) =>
    localOperations.report(callOf(call, call.body.proof), null),
  )
  const result = proven.extend({ result: z.looseObject({ ok: z.boolean() }) })
  signedIn.post(`${OPERATION}/result`, { body: result }, (call) => {
    // Reported first, so if the report is refused with an error, no output is stored.
    const record = localOperations.report(callOf(call, call.body.proof), call.body.result)
    // `output` wins over `content`, and anything but a string is not kept. The owner is stored
    // with it, because the route that serves the output checks for them.
    const { content, output = content } = call.body.result
    if (typeof output === 'string') localOutputs.set(record.id, { user_id: call.user.id, output })
    return record
  })

  /** The bytes of a document or file that an agent copies into the folder. */
  function sourceOf(call: Call & { user: Person }, proof: string) {
    const { record } = localOperations.underway(callOf(call, proof), 'localCopyToLocal')
    const { expected_sha256, source_path } = toLocal.parse(JSON.parse(record.canonical_args_json))
    const node = knowledge.find(source_path, call.user)
    // Missing, a folder or not readable all give the same code, so the computer does not learn
    // which it was.
    if (!node || node.kind === 'folder' || !knowledge.access(node, call.user)) {
      return refusal('space_source_unavailable')
    }
    // A node without bytes of its own is sent as its text in UTF-8.
    const bytes = node.bytes ?? new TextEncoder().encode(node.content)
    // The hash was fixed when the operation was recorded. If the source has changed since, the
    // copy is refused, so a different version is never delivered.
    return sha256(bytes) === expected_sha256 ? { bytes } : refusal('stale_source')
  }
  signedIn.post(`${OPERATION}/space-source`, { body: proven }, (call) => {
    const source = sourceOf(call, call.body.proof)
    if (!('bytes' in source)) return source
    const { bytes } = source
    // Measured before encoding, as base64 adds about a third.
    if (bytes.length > MAX_INLINE_BYTES) return refusal('content_too_large')
    const content_base64 = Buffer.from(bytes).toString('base64')
    return { content_base64, bytes: bytes.length, sha256: sha256(bytes) }
  })
  signedIn.post(`${OPERATION}/space-source-stream`, { body: proven }, (call) => {
    const source = sourceOf(call, call.body.proof)
    // A stream has no room for a JSON refusal, so the code travels as the message of a 409.
    if (!('bytes' in source)) throw new ApiError(409, source.code)
    if (source.bytes.length > MAX_SENT_BYTES) throw new ApiError(413, 'This file is too large')
    const headers = { 'content-type': 'application/octet-stream' }
    return new Response(new Uint8Array(source.bytes), { headers })
  })

  /** Keeps a file of the folder in a space, once. */
  function keep(call: Call & { user: Person }, proof: string, bytes: Uint8Array<ArrayBuffer>) {
    const { user } = call
    const kept = localOperations.underway(callOf(call, proof), 'localCopyToSpace')
    const args = toSpace.parse(JSON.parse(kept.record.canonical_args_json))
    const { classification, destination_path: path } = args
    const digest = sha256(bytes)
    // Comes before the receipt, so even a repeat has to bring the right bytes.
    if (digest !== args.expected_sha256) throw new ApiError(400, 'This is another file')
    // Has to come before the search for an existing file: a repeat would otherwise find the file
    // that it made itself and be told `destination_exists`.
    if (kept.receipt) return kept.receipt
    if (knowledge.find(path, user)) return refusal('destination_exists')
    try {
      requireWritableFolder(knowledge, parentOf(path), user)
    } catch (error) {
      // Only expected refusals become a code. Other errors go on, so that a real failure is not
      // passed off as a missing folder.
      if (error instanceof ApiError) return refusal('space_destination_unavailable')
      throw error
    }
    // A text name makes a document that is stored as text, and any other name a file with its
    // bytes and a type guessed from the path.
    const content = isTextName(nameOf(path))
      ? { kind: 'document' as const, content: Buffer.from(bytes).toString('utf8') }
      : {
          kind: 'file' as const,
          bytes,
          content_type: getMimeType(path) ?? 'application/octet-stream',
        }
    knowledge.create({ path, classification, ...content }, user, { source: 'agent' })
    // Set only after the file was created, so if creating it throws, a repeat tries again.
    kept.receipt = { ok: true, sha256: digest, bytes: bytes.length }
    return kept.receipt
  }
  const inline = proven.extend({ content_base64: z.base64() })
  signedIn.post(`${OPERATION}/space-destination`, { body: inline }, (call) =>
    keep(call, call.body.proof, new Uint8Array(Buffer.from(call.body.content_base64, 'base64'))),
  )
  signedIn.post(
    `${OPERATION}/space-destination-stream`,
    { body: z.instanceof(Uint8Array), bytes: true },
    (call) => {
      if (call.body.length > MAX_SENT_BYTES) throw new ApiError(413, 'This file is too large')
      // The body is nothing but the file, so the proof comes in a header. Without one it is empty,
      // and `underway` is left to judge it.
      return keep(call, call.header('x-local-claim-proof') ?? '', new Uint8Array(call.body))
    },
  )
}
