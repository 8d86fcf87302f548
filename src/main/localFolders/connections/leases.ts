/*
 * Speaks to a deployment about folder leases: it prepares the conversation, creates a lease,
 * renews, reads and withdraws it. Each request goes through send, which picks the access token and
 * adds the host token where the call has one. Answers are checked before they are used, and create
 * accepts only a status that repeats the ids it has just sent. The host token from that answer
 * travels in the Lease and is needed again to renew or withdraw it.
 */
import { randomUUID } from 'node:crypto'
import { hostname } from 'node:os'
import type {
  ConnectPreparedRequest,
  LocalBridgeConnectionStatus,
  PreparedConversation,
} from '@shared/bridge'
import { filledText, flag, having, isTime, oneOf, picking, text } from '@shared/json/checks'
import { isRecord, textOf } from '@shared/json/records'
import { encodeIdentifier } from '@shared/loomwellProtocol'
import type { Clock } from '@shared/time/clock'
import { httpJson } from '../../loomwellClient/transport'
import type { FolderOwner, FolderOwners } from './owners'

/**
 * Sent when a lease is created and also required of each status that comes back; an answer with
 * another version does not parse.
 */
const PROTOCOL_VERSION: LocalBridgeConnectionStatus['protocol_version'] = 2
/**
 * Longer names are cut before they are sent: a folder name of 300 characters goes out as its first
 * 255.
 */
const MAX_NAME = 255

/** The right to work in a folder, which the deployment gives for some seconds and renews. */
export interface Lease {
  status: LocalBridgeConnectionStatus
  /** Known to this program and the deployment only. */
  hostToken: string
  /** Withdraws the lease when its person has signed out meanwhile. */
  accessToken: string
}

/** What a deployment is asked about connected folders. */
export interface Leases {
  prepareConversation(
    owner: FolderOwner,
    request: ConnectPreparedRequest,
  ): Promise<PreparedConversation>
  create(owner: FolderOwner, conversationId: string, folderName: string): Promise<Lease>
  renew(owner: FolderOwner, lease: Lease): Promise<LocalBridgeConnectionStatus | undefined>
  read(owner: FolderOwner, conversationId: string): Promise<LocalBridgeConnectionStatus | undefined>
  withdraw(owner: FolderOwner, lease: Lease): Promise<void>
}

/**
 * Yields undefined for an answer that does not fit. The host token is not among these fields;
 * create takes it from the raw answer.
 */
const parseStatus = picking({
  id: filledText,
  conversation_id: text,
  host_id: text,
  folder_handle_id: text,
  device_name: text,
  folder_name: text,
  protocol_version: oneOf([PROTOCOL_VERSION]),
  active: flag,
  expires_at: isTime,
})
const isPrepared = having({ id: text, title: text })

const pathOf = (conversationId: string) =>
  `/local-bridge/conversations/${encodeIdentifier(conversationId)}/connection`

export function createLeases(owners: FolderOwners, clock: Clock): Leases {
  interface Sent {
    body?: object
    hostToken?: string
    accessToken?: string | null
  }
  async function send(owner: FolderOwner, method: string, path: string, sent: Sent = {}) {
    // The newest token wins. The one that came with the call serves when the owner has none any
    // more, and withdraw alone passes one.
    const accessToken = owners.tokenOf(owner) ?? sent.accessToken
    if (!accessToken) throw new Error('local_host_unavailable')
    return httpJson(owner.baseUrl, method, path, {
      body: sent.body,
      accessToken,
      headers: {
        'Content-Type': 'application/json',
        ...(sent.hostToken && { 'X-Local-Host-Token': sent.hostToken }),
      },
      redirect: 'error',
      clock,
    })
  }

  return {
    async prepareConversation(owner, request) {
      const { approveMode, companyWideSearch, conversationId, pendingTitle, projectId } = request
      const body = {
        conversation_id: conversationId,
        title: pendingTitle || 'New chat',
        project_id: projectId,
        company_wide_search: companyWideSearch,
        approve_mode: approveMode,
      }
      const answer = await send(owner, 'POST', '/local-bridge/prepare-conversation', { body })
      // An answer about another conversation must not be opened in place of the one that was asked
      // for.
      if (!isPrepared(answer) || answer.id !== conversationId) {
        throw new Error('The deployment prepared another conversation.')
      }
      // The remaining fields are optional: a missing project becomes null, company-wide search is
      // on only for a literal true, and a missing approve mode falls back to the requested one.
      const known: Record<string, unknown> = answer
      return {
        id: answer.id,
        title: answer.title,
        project_id: textOf(known.project_id) ?? null,
        company_wide_search: known.company_wide_search === true,
        approve_mode: textOf(known.approve_mode) ?? approveMode,
      }
    },

    async create(owner, conversationId, folderName) {
      // New for each lease, so that the status in the answer can be matched to this very request.
      const sent = { host_id: randomUUID(), folder_handle_id: randomUUID() }
      const body = {
        ...sent,
        protocol_version: PROTOCOL_VERSION,
        device_name: hostname().slice(0, MAX_NAME),
        folder_name: folderName.slice(0, MAX_NAME),
        consent_acknowledged: true,
        before_first_turn: true,
      }
      // Kept in the lease for a withdrawal after sign-out. The empty string never gets into a
      // lease, because send throws when the owner has no token.
      const accessToken = owners.tokenOf(owner) ?? ''
      const answer = await send(owner, 'POST', pathOf(conversationId), { body })
      const status = parseStatus(answer)
      const hostToken = isRecord(answer) && textOf(answer.host_token)
      // An active status with other ids would describe somebody else's lease, or an earlier one of
      // this conversation.
      const isAsked =
        status?.active &&
        status.conversation_id === conversationId &&
        status.host_id === sent.host_id &&
        status.folder_handle_id === sent.folder_handle_id
      if (!isAsked || !hostToken) throw new Error('The deployment confirmed no connection.')
      return { status, hostToken, accessToken }
    },

    // An unfit answer gives undefined, on which the connection is dropped; a rejection lets it
    // live until the lease expires.
    async renew(owner, { hostToken, status: { conversation_id } }) {
      const path = `${pathOf(conversation_id)}/heartbeat`
      return parseStatus(await send(owner, 'POST', path, { hostToken }))
    },
    read: async (owner, conversationId) =>
      parseStatus(await send(owner, 'GET', pathOf(conversationId))),
    // Hands over the token from the time of creation, so the request can still be made after its
    // person has signed out.
    async withdraw(owner, { accessToken, hostToken, status }) {
      await send(owner, 'DELETE', pathOf(status.conversation_id), { hostToken, accessToken })
    },
  }
}
