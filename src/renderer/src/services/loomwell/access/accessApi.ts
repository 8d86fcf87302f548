/*
 * Turns method calls into requests below `/access` and checks the answers against the guards of
 * `accessRecords`. Lists go through `readPage`, which leaves out rows it cannot read. Roles,
 * memberships and grants change in steps: `prepareDraft` against a known revision, then
 * `confirmDraft` with the draft's version, whose answer names the receipt. Account changes take
 * effect without a draft, and they and the builder chats hand back what `request` gives,
 * unchecked.
 */
import { uniqueId } from '@shared/ids/uniqueId'
import { anything, type Check } from '@shared/json/checks'
import { isRecord, textOf, type JsonRecord } from '@shared/json/records'
import { formQuery } from '@shared/loomwellProtocol'
import { unlessEmpty } from '@shared/loomwellProtocol/commands'
import { admit, admitRows, withReadableRows } from '../invalidAnswer'
import { requestOf } from '../requestCommand'
import type { LoomwellTransport } from '../transport'
import { blobBytes } from '../uploads/form'
import {
  isAccessAccount,
  isAccessCapability,
  isAccessDraft,
  isAccessPerson,
  isAccessProfile,
  isAccessReceipt,
  isAccessRole,
  isAccessSpace,
  accessRows,
  isConfirmation,
  isOwnAccess,
  isPageOf,
  isRoleMember,
  isRoleSummary,
  isSecurityLogEvent,
  isSecurityLogPage,
  isSpaceAssignment,
  isSubjectAccess,
  type AccessCommand,
} from './accessRecords'

/**
 * What is left out becomes 50 rows from offset 0, or 100 rows for accounts.
 */
interface PageRequest {
  limit?: number
  offset?: number
}

interface SearchRequest extends PageRequest {
  /** What names and addresses have to contain. */
  q?: string
}

interface SpaceSearch extends SearchRequest {
  /** Only Spaces that the person may let others into. */
  grantableOnly?: boolean
}

/** Which entries of the security log to read, the newest first. */
export interface SecurityLogQuery {
  /**
   * Without a default here, unlike in the lists: when it is absent, the deployment decides.
   */
  limit?: number
  /** From the page before. */
  cursor?: string | null
  /**
   * An empty text sets no filter, so a form can pass a cleared field as it is.
   */
  event_name?: string
  actor_id?: string
  target_id?: string
  outcome?: 'attempt' | 'authorized' | 'denied' | 'succeeded' | 'failed' | ''
  /** ISO 8601 times. */
  since?: string
  until?: string
}

/**
 * Leaves out members without a value but keeps zero: `{ q: '', limit: 100, offset: 0 }` becomes
 * `?limit=100&offset=0`.
 */
const filledQuery = (members: JsonRecord) =>
  formQuery(
    Object.fromEntries(Object.entries(members).map(([key, value]) => [key, unlessEmpty(value)])),
  )

/**
 * Names each filter, which fixes their order in the address and keeps other members of the given
 * object out of it.
 */
const securityLogQuery = (filters: SecurityLogQuery) => {
  const { limit, cursor, event_name, actor_id, target_id, outcome, since, until } = filters
  return filledQuery({ limit, cursor, event_name, actor_id, target_id, outcome, since, until })
}

/** People without an e-mail address are listed, too: theirs is empty. */
const withEmail = (row: unknown) =>
  isRecord(row) ? { ...row, email: textOf(row.email) ?? '' } : row

export type AccessApi = ReturnType<typeof createAccessApi>

/**
 * Who may do what on a deployment. Every change of access raises its revision, so nothing is read from a
 * cache. Deployments without access management fail with `isNotOffered`.
 */
export function createAccessApi(transport: LoomwellTransport) {
  // Shared by `request` and the export, which goes to the transport directly. `as const` keeps the
  // type at the literal that a cache mode has to be.
  const uncached = { cache: 'no-store' } as const
  const request = requestOf(transport, uncached)

  // Reads one page of a list. `ids` fill the placeholders in the path, and `readRow` may mend a
  // row before it is checked.
  const readPage = async <Item>(
    path: `/access/${string}`,
    isItem: Check<Item>,
    { q, limit = 50, offset = 0, grantableOnly: grantable_only }: SpaceSearch = {},
    ids?: JsonRecord,
    readRow = (row: unknown) => row,
  ) => {
    const query = filledQuery({ q, limit, offset, grantable_only })
    // Checks only the frame of the page, so that one unreadable row does not cost the whole list.
    const answer = admit(await request(`GET ${path}${query}`, ids), isPageOf(anything))
    // Mending comes before the check: `withEmail` fills in the address that the guards require,
    // and people without one would otherwise be dropped. A page of 50 rows with one unreadable
    // gives 49, so take the end of the list from `has_more` or `next_offset`, not from the number
    // of items.
    return { ...answer, items: answer.items.map(readRow).filter(isItem) }
  }

  return {
    getProfile: async () => admit(await request('GET /access/profile'), isAccessProfile),
    getOwnAccess: async () =>
      admit(withReadableRows(await request('GET /access/me'), accessRows), isOwnAccess),
    listCapabilities: async () =>
      admitRows(await request('GET /access/capabilities'), isAccessCapability),

    listRoles: (search?: SearchRequest) => readPage('/access/roles', isRoleSummary, search),
    // Fails as a whole when a grant in it is unreadable. Saving replaces the lists of a Role, so a
    // partial one must not get into a form.
    getRole: async (roleId: string) =>
      admit(await request('GET /access/roles/{roleId}', { roleId }), isAccessRole),
    listRoleMembers: (roleId: string, search?: SearchRequest) =>
      readPage('/access/roles/{roleId}/members', isRoleMember, search, { roleId }, withEmail),

    listSpaces: (search?: SpaceSearch) => readPage('/access/spaces', isAccessSpace, search),
    listSpaceAssignments: (spaceId: string, page?: PageRequest) =>
      readPage(
        '/access/spaces/{spaceId}/assignments',
        isSpaceAssignment,
        page,
        { spaceId },
        withEmail,
      ),

    getSubjectAccess: async (subjectId: string) =>
      admit(
        withReadableRows(
          await request('GET /access/subjects/{subjectId}', { subjectId }),
          accessRows,
        ),
        isSubjectAccess,
      ),
    // The empty `ids` only hold the place before `withEmail`; this path has no placeholders.
    listPeople: (search?: SearchRequest) =>
      readPage('/access/people', isAccessPerson, search, {}, withEmail),

    // The limit follows the spread, so that a `limit` given as undefined becomes 100 as well and
    // does not fall through to the 50 of `readPage`.
    listAccounts: (search?: SearchRequest) =>
      readPage('/access/accounts', isAccessAccount, { ...search, limit: search?.limit ?? 100 }),
    // This and the account changes below carry neither a revision nor a key: sent twice, they are
    // two requests.
    deactivateAccount: (userId: string) =>
      request('POST /access/accounts/{userId}/deactivate', { userId }),
    reactivateAccount: (userId: string) =>
      request('POST /access/accounts/{userId}/reactivate', { userId }),
    setAccountPassword: (userId: string, new_password: string) =>
      request('POST /access/accounts/{userId}/password', { userId }, { new_password }),
    sendAccountPasswordReset: (userId: string) =>
      request('POST /access/accounts/{userId}/password-reset', { userId }),
    deleteAccount: (userId: string) => request('DELETE /access/accounts/{userId}', { userId }),

    /** Refused when access has changed since the expected revision. */
    prepareDraft: async (expected_revision: number, command: AccessCommand) =>
      admit(
        await request('POST /access/drafts', {}, { expected_revision, command }),
        isAccessDraft,
      ),
    // Also tells what became of a confirmation whose answer was lost: a committed draft names its
    // receipt in `receipt_id`.
    getDraft: async (draftId: string) =>
      admit(await request('GET /access/drafts/{draftId}', { draftId }), isAccessDraft),
    /** Returns the draft as it is then: it may have been carried out before. */
    discardDraft: async (draftId: string) =>
      admit(await request('DELETE /access/drafts/{draftId}', { draftId }), isAccessDraft),
    /** Carries the draft out once, however often it is sent with the same key. */
    confirmDraft: async (draftId: string, version: number, idempotency_key: string) =>
      admit(
        await request(
          'POST /access/drafts/{draftId}/confirm',
          { draftId },
          { version, idempotency_key },
        ),
        isConfirmation,
      ),
    // Takes the `id` from `confirmDraft` or the `receipt_id` of a draft, not the draft's own id.
    getReceipt: async (receiptId: string) =>
      admit(await request('GET /access/receipts/{receiptId}', { receiptId }), isAccessReceipt),

    // To read on, pass the `next_cursor` of the answer as `cursor`, with the same filters.
    querySecurityLog: async (filters: SecurityLogQuery = {}) =>
      admit(
        withReadableRows(await request(`GET /access/security-log${securityLogQuery(filters)}`), {
          events: isSecurityLogEvent,
        }),
        isSecurityLogPage,
      ),
    /** The same as comma-separated values, byte for byte as the deployment writes them. */
    async exportSecurityLog(filters: SecurityLogQuery = {}) {
      // Goes past `request`, because the answer is a file and no record to be checked; so the base
      // address has to be put in front here.
      const url = `${transport.apiBase}/access/security-log/export${securityLogQuery(filters)}`
      const { bytes } = await transport.fetchLoomwellFile(url, uncached)
      // The type only labels the bytes; nothing is decoded or converted on the way.
      return new Blob([blobBytes(bytes)], { type: 'text/csv;charset=utf-8' })
    },

    // Both numbers have a value by now, so the query needs no filtering for empty members.
    listBuilderChats: ({ limit = 50, offset = 0 }: PageRequest = {}) =>
      request(`GET /access/builder/chats${formQuery({ limit, offset })}`),
    // With `||` an empty key counts as none. A call without a key gets a new one each time, so
    // whoever repeats it after a lost answer has to bring the key of the first attempt, or may get
    // a second chat.
    createBuilderChat: (key?: string) =>
      request('POST /access/builder/chats', {}, { idempotency_key: key || uniqueId() }),
    getBuilderMessages: (chatId: string, { limit = 50, offset = 0 }: PageRequest = {}) =>
      request(`GET /access/builder/chats/{chatId}/messages${formQuery({ limit, offset })}`, {
        chatId,
      }),
    // The key works as for a new chat: the same one again adds no second message, even though the
    // content is sent again.
    sendBuilderMessage: (chatId: string, content: string, key?: string) =>
      request(
        'POST /access/builder/chats/{chatId}/messages',
        { chatId },
        { content, idempotency_key: key || uniqueId() },
      ),
  }
}
