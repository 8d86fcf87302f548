/*
 * Connects a folder on somebody's computer to one of their conversations, and keeps that
 * connection alive for as long as the computer reports. There is one entry per conversation in
 * `localConnections`, created by the POST, which hands out a host token. Heartbeat and disconnect
 * must send that token back in a header, while reading the connection only takes the owner of the
 * conversation. A last route serves the start of what an operation printed.
 */
import { z } from 'zod'
import { isoTime, SECOND } from '../clock.ts'
import type { Conversation } from '../data/chats.ts'
import type { LocalConnection } from '../data/localBridge.ts'
import { conflict, forbidden, notFound } from '../http/errors.ts'
import type { Routes } from '../http/routes.ts'
import { newId, newSecret } from '../ids.ts'
import type { World } from '../world.ts'
import { approveMode } from './chat/conversations.ts'

const CONNECTION = '/local-bridge/conversations/:conversationId/connection'
/** A computer that says nothing for so long has gone. */
const LEASE = 45 * SECOND

/**
 * Leaves out the host token, which the computer receives once, in the answer to its connection
 * request.
 */
const connectionRecord = ({ host_token: _secret, ...connection }: LocalConnection) => connection

/** Folders on people's computers that a conversation may use. */
export function localBridgeRoutes({ signedIn }: Routes, { clock, data }: World) {
  const { chats, localConnections, localOperations, localOutputs } = data
  const { isActive } = localOperations

  const prepared = z.strictObject({
    conversation_id: z.uuid(),
    title: z.string(),
    project_id: z.string().nullable(),
    company_wide_search: z.boolean(),
    approve_mode: approveMode,
  })
  signedIn.post('/local-bridge/prepare-conversation', { body: prepared }, ({ body, user }) => {
    const { conversation_id: id, ...given } = body
    if (given.project_id) chats.project(given.project_id, user)
    const known = chats.conversations.find((each) => each.id === id)
    // The id is chosen by the client, so it may already belong to somebody else's conversation.
    if (known && known.user_id !== user.id) throw conflict('This conversation belongs to another')
    // For a known conversation the stored values are returned and those in the request are
    // ignored, so preparing twice changes nothing.
    const { approve_mode, company_wide_search, project_id, title } =
      known ?? Object.assign(chats.start(given, user), { id })
    return { id, title, project_id, company_wide_search, approve_mode }
  })

  function renew(connection: LocalConnection) {
    connection.expires_at = isoTime(clock.now() + LEASE)
    return connection
  }
  const requireFresh = ({ messages }: Conversation) => {
    if (messages.length > 0) throw conflict('A folder can only be added before the first message')
  }
  // The literal `true` fields make the request fail unless consent was given. They are dropped
  // before the connection is stored.
  const request = z.strictObject({
    host_id: z.uuid(),
    folder_handle_id: z.uuid(),
    protocol_version: z.literal(2),
    device_name: z.string().max(255),
    folder_name: z.string().min(1).max(255),
    consent_acknowledged: z.literal(true),
    before_first_turn: z.literal(true),
  })
  signedIn.post(CONNECTION, { body: request }, ({ body, param, user }) => {
    const conversation = chats.conversation(param('conversationId'), user)
    requireFresh(conversation)
    const known = localConnections.get(conversation.id)
    // A connection that is no longer active may be replaced. The new one has its own token, so the
    // former computer is refused from then on.
    if (known && isActive(known)) throw conflict('Another folder is still connected')
    const { before_first_turn: _first, consent_acknowledged: _consent, ...host } = body
    // `renew` fills in the empty `expires_at` and returns the same object, which is the one stored
    // below.
    const connection = renew({
      ...host,
      id: newId(),
      conversation_id: conversation.id,
      active: true,
      expires_at: '',
      host_token: newSecret(),
    })
    localConnections.set(conversation.id, connection)
    return connection
  })

  type Call = { param(name: string): string; header(name: string): string | undefined }
  /** The connection, for the computer that made it. */
  function hosted({ header, param }: Call): LocalConnection {
    const connection = localConnections.get(param('conversationId'))
    if (!connection) throw notFound('No folder is connected')
    if (header('x-local-host-token') !== connection.host_token) {
      throw forbidden('Another computer holds this connection')
    }
    return connection
  }
  signedIn.post(`${CONNECTION}/heartbeat`, {}, (call) => {
    chats.conversation(call.param('conversationId'), call.user)
    const connection = hosted(call)
    // A lease that has run out cannot be renewed, so the computer has to connect again.
    if (!isActive(connection)) throw conflict('The connection has run out')
    return connectionRecord(renew(connection))
  })
  signedIn.get(CONNECTION, {}, ({ param, user }) => {
    const connection = localConnections.get(chats.conversation(param('conversationId'), user).id)
    if (!connection) throw notFound('No folder is connected')
    // Worked out at the time of asking, because nothing here resets the stored flag when a lease
    // ends.
    return { ...connectionRecord(connection), active: isActive(connection) }
  })
  signedIn.delete(CONNECTION, {}, (call) => {
    chats.conversation(call.param('conversationId'), call.user)
    // The entry stays in the map, marked as inactive, and can then be replaced by a new
    // connection.
    hosted(call).active = false
  })

  const PRINTED = 4000
  signedIn.get('/local-bridge/operations/:operationId/output', {}, ({ param, user }) => {
    const printed = localOutputs.get(param('operationId'))
    // Missing output and somebody else's output give the same answer, so ids reveal nothing.
    if (printed?.user_id !== user.id) throw notFound('No such output')
    // Output of exactly 4000 characters is whole, and 4001 is cut.
    const truncated = printed.output.length > PRINTED
    return {
      output: printed.output.slice(0, PRINTED),
      truncated,
      remainder_path: truncated ? '.loomwell/output.txt' : null,
    }
  })
}
