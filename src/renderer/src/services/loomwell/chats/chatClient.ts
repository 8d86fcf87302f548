/*
 * Turns calls about conversations, projects, approvals and proposals into requests to the
 * deployment and brings the answers into typed form. `createChatClient` closes over one transport
 * and keeps no state between calls. Most methods run a named command, some send a method and path
 * through `request`, and work history is left to the chat stream's reads. A single record passes
 * `admit` or `readable` as a whole, while `listed` drops the entries of a list that it cannot
 * read. Answers typed `unknown` are handed on unchecked.
 */
import { anything, filledText, having, listOf } from '@shared/json/checks'
import { isRecord, textOf, type JsonRecord } from '@shared/json/records'
import type { ApproveMode, ReasoningEffort, TurnWorkHistoryPage } from '../../chatStream'
import { isChatConversation } from '../../chatStream/conversation'
import { createChatStreamReads } from '../../chatStream/deploymentReads'
import type { ChatConversation } from '../chatConversation'
import { admit } from '../invalidAnswer'
import { commandsOf, requestOf } from '../requestCommand'
import type { LoomwellTransport } from '../transport'
import {
  isApproveStatus,
  isAutoReviewStatus,
  type AutoReviewStatus,
  type ChatApproveStatus,
} from './approvals'
import { parseChatProject, type ChatProject } from './chatProject'
import { parseConversationSummary, type ConversationSummary } from './conversationSummary'

/**
 * Goes out as the arguments of the list command under these names. Leaving `projectId` out and
 * setting it to null are different questions, so keep undefined and null apart.
 */
interface PageRequest {
  limit: number
  /** One group: a project, or null for conversations outside every project. All groups when left out. */
  projectId?: string | null
  /** The group's cursor. */
  before?: string
}

/**
 * To read on in one group, its `next_cursor` goes back as `before`, together with its `project_id`
 * as `projectId`.
 */
interface ConversationPage {
  conversations: ConversationSummary[]
  /** Where each listed group goes on; `project_id` is null for conversations outside every project. */
  pages: { project_id: string | null; next_cursor: string | null }[]
}

/** Continues a conversation as another one, from a message on or with that message changed. */
type ForkRequest = {
  /**
   * With "edit", this is the message whose text `edited_message` replaces. The request is sent as
   * the body unchanged, hence the names in the deployment's spelling.
   */
  checkpoint_message_id: string
  /** The same for every try. */
  idempotency_key: string
} & ({ fork_kind: 'checkpoint' } | { fork_kind: 'edit'; edited_message: string })

/**
 * Sent as the body as it stands. The union keeps a binding from being attached to a denial.
 */
type ProposalDecision =
  | { decision: 'deny' }
  | { decision: 'allow'; native_main_binding?: JsonRecord }

/** Conversations and the projects that group them. Turns run over the chat stream. */
export interface ChatClient {
  /** The first page of every group. */
  listChatConversations(): Promise<ConversationSummary[]>
  listChatConversationPage(request: PageRequest): Promise<ConversationPage>
  /**
   * `messages` asks for a part of the conversation: at most `limit` messages, from before the
   * given point.
   */
  getChatConversation(
    conversationId: string,
    signal?: AbortSignal,
    messages?: { limit?: number; before?: string },
  ): Promise<ChatConversation>
  /** The conversation beside a document. */
  resolveScopedChatConversation(path: string, messageLimit: number): Promise<ChatConversation>
  renameChatConversation(conversationId: string, title: string): Promise<ConversationSummary>
  /** Null moves it out of every project. */
  moveChatConversation(
    conversationId: string,
    projectId: string | null,
  ): Promise<ConversationSummary>
  deleteChatConversation(conversationId: string): Promise<void>
  /** What the agents did for one answer, from the beginning or from a page's cursor. */
  getTurnWorkHistory(
    conversationId: string,
    presentationId: string,
    page?: { cursor?: string | null; limit?: number },
    signal?: AbortSignal,
  ): Promise<TurnWorkHistoryPage>
  compactChatConversation(
    conversationId: string,
    instructions: string | null,
  ): Promise<ConversationSummary>
  /** Makes the file of the PDF that an agent has prepared there. */
  finalizeConversationGeneratedPdfDraft(conversationId: string): Promise<unknown>
  /** Changes how much thought a running turn gets from now on. */
  updateTurnReasoning(
    conversationId: string,
    turnId: string,
    effort: ReasoningEffort,
  ): Promise<unknown>
  createConversationFork(
    conversationId: string,
    request: ForkRequest,
  ): Promise<{ conversation_id: string }>
  /** Null takes the rating back. */
  setMessageFeedback(
    conversationId: string,
    messageId: string,
    rating: 'up' | 'down' | null,
  ): Promise<unknown>

  getAutoReviewStatus(): Promise<AutoReviewStatus>
  getChatApproveStatus(conversationId: string, signal: AbortSignal): Promise<ChatApproveStatus>
  /** Refused when the policy has changed since `expectedPolicyGeneration`. */
  updateChatConversationApproveMode(
    conversationId: string,
    change: { approveMode: ApproveMode; expectedPolicyGeneration: number },
    signal: AbortSignal,
  ): Promise<unknown>
  decideChangeProposal(
    conversationId: string,
    proposalId: string,
    decision: ProposalDecision,
    signal?: AbortSignal,
  ): Promise<unknown>
  /** What the deployment allows in a conversation; null stands for a new one. */
  getChatReasoningCapabilities(
    conversationId: string | null,
  ): Promise<{ allowed_efforts: readonly unknown[] }>

  listChatProjects(): Promise<ChatProject[]>
  createChatProject(name: string): Promise<ChatProject>
  /**
   * A member left out stays as it is. Null instructions count as a change; a patch with neither
   * member is rejected before anything is sent.
   */
  updateChatProject(
    projectId: string,
    patch: { name?: string; instructions?: string | null },
  ): Promise<ChatProject>
  deleteChatProject(projectId: string): Promise<void>
}

/**
 * These check just the members that the client relies on. What the lists contain is left to
 * whoever reads the entries.
 */
const hasConversations = having({ conversations: listOf(anything) })
const hasForkId = having({ conversation_id: filledText })
const hasEfforts = having({ allowed_efforts: listOf(anything) })

/** For answers whose reader says null to what it cannot read. */
const readable = <T extends object>(answer: unknown, parse: (answer: unknown) => T | null): T =>
  admit(parse(answer), (parsed): parsed is T => parsed !== null)

/**
 * Insists on a list of conversations but is lenient about the rest: without a list of `pages` the
 * result has none, and an unreadable entry costs that entry alone.
 */
function parseConversationPage(answer: unknown): ConversationPage {
  // Widened to a plain record, because `capabilities` and `pages` are not covered by the check and
  // have to be read as unknown values.
  const page: JsonRecord = admit(answer, hasConversations)
  // Support is stated as the number 1; `true`, another number or a missing record all count as no
  // support.
  const forks = isRecord(page.capabilities) && page.capabilities.conversation_forks === 1
  // The deployment states fork support once per page, so it is copied onto each conversation.
  // Summaries answered by a rename, a move or a compaction do not pass through here and are not
  // given it by this client. Among the groups, an empty `project_id` or cursor becomes null, so ""
  // and null mean the same to callers.
  return {
    conversations: listed(page.conversations, parseConversationSummary).map((conversation) => ({
      ...conversation,
      forks_supported: forks,
    })),
    pages: listed(page.pages, (group) =>
      isRecord(group)
        ? {
            project_id: textOf(group.project_id) || null,
            next_cursor: textOf(group.next_cursor) || null,
          }
        : null,
    ),
  }
}

/** Reads each entry of a list and leaves out what cannot be read. */
const listed = <T>(list: unknown, parse: (entry: unknown) => T | null): T[] =>
  Array.isArray(list) ? list.flatMap((entry) => parse(entry) ?? []) : []

export function createChatClient(transport: LoomwellTransport): ChatClient {
  // Called without its transport from here on, so `runCommand` must not depend on `this`.
  const { runCommand: call } = transport
  /** Some requests leave the page itself, in the program too. */
  const request = requestOf(transport)
  const reads = createChatStreamReads(transport)
  // Shortens the command names: 'list' stands for `loomwell_chat_conversation_list`.
  const conversation = commandsOf(call, 'loomwell_chat_conversation_')
  const project = commandsOf(call, 'loomwell_chat_project_')

  // Without a request the arguments are empty, which asks for the first page of every group.
  const listPage = async (page: object = {}) =>
    parseConversationPage(await conversation('list', { ...page }))

  return {
    listChatConversations: async () => (await listPage()).conversations,
    listChatConversationPage: listPage,
    getChatConversation: async (conversationId, signal, { limit, before } = {}) => {
      // The command has its own names for these. Both are undefined when the caller wants no
      // particular part.
      const page = { messageLimit: limit, messagesBefore: before }
      return admit(
        await conversation('get', { conversationId, ...page }, signal),
        isChatConversation,
      )
    },
    resolveScopedChatConversation: async (scopedLoomwellPath, messageLimit) =>
      admit(
        await conversation('scoped_resolve', { scopedLoomwellPath, messageLimit }),
        isChatConversation,
      ),
    renameChatConversation: async (conversationId, title) =>
      readable(await conversation('update', { conversationId, title }), parseConversationSummary),
    // Renaming uses the same command without a project. `setProjectId` marks the project as meant,
    // so that null reads as "outside every project" and not as "unchanged".
    moveChatConversation: async (conversationId, projectId) =>
      readable(
        await conversation('update', { conversationId, projectId, setProjectId: true }),
        parseConversationSummary,
      ),
    // Awaits the command so that a failure reaches the caller, and drops the answer.
    deleteChatConversation: async (conversationId) => {
      await conversation('delete', { conversationId })
    },
    // The defaults fill in single members too: `{ limit: 1 }` becomes a null cursor with limit 1,
    // and a cursor alone is read with limit 100.
    getTurnWorkHistory: (
      conversationId,
      presentationId,
      { cursor = null, limit = 100 } = {},
      signal,
    ) => reads.turnWork(conversationId, presentationId, { cursor, limit }, signal),
    compactChatConversation: async (conversationId, instructions) =>
      readable(
        await conversation('compact', { conversationId, instructions }),
        parseConversationSummary,
      ),
    finalizeConversationGeneratedPdfDraft: (conversationId) =>
      request('POST /chat-conversations/{conversationId}/generated-pdf/finalize', {
        conversationId,
      }),
    updateTurnReasoning: (conversationId, turnId, reasoning_effort) =>
      request(
        'PATCH /chat-conversations/{conversationId}/turns/{turnId}/reasoning',
        { conversationId, turnId },
        { reasoning_effort },
      ),
    // The new conversation's id must be there and not empty, since the caller needs it to open the
    // fork.
    createConversationFork: async (conversationId, body) =>
      admit(
        await request('POST /chat-conversations/{conversationId}/forks', { conversationId }, body),
        hasForkId,
      ),
    setMessageFeedback: (conversationId, messageId, rating) =>
      request(
        'PUT /chat-conversations/{conversationId}/messages/{messageId}/feedback',
        { conversationId, messageId },
        { rating },
      ),

    // Runs the command by its full name, which lacks the prefix of the conversation commands.
    getAutoReviewStatus: async () =>
      admit(await call('loomwell_auto_review_status', {}), isAutoReviewStatus),
    getChatApproveStatus: async (conversationId, signal) =>
      admit(await conversation('approve_status', { conversationId }, signal), isApproveStatus),
    // Spreads the mode together with the generation it was based on; without the latter the
    // deployment could not tell a stale change.
    updateChatConversationApproveMode: (conversationId, change, signal) =>
      conversation('approve_mode', { conversationId, ...change }, signal),
    decideChangeProposal: (conversationId, proposalId, decision, signal) =>
      request(
        'POST /chat-conversations/{conversationId}/proposals/{proposalId}/decision',
        { conversationId, proposalId },
        decision,
        { signal },
      ),
    // For a new conversation the id is left out altogether instead of being sent as null.
    getChatReasoningCapabilities: async (conversationId) =>
      admit(
        await call(
          'loomwell_chat_reasoning_capabilities',
          conversationId ? { conversationId } : {},
        ),
        hasEfforts,
      ),

    // The answer itself must be a list; single projects that cannot be read are left out of it.
    listChatProjects: async () =>
      listed(admit(await project('list'), listOf(anything)), parseChatProject),
    createChatProject: async (name) =>
      readable(await project('create', { name }), parseChatProject),
    async updateChatProject(projectId, { name, instructions }) {
      // Compares with undefined, so an empty name or null instructions still go out as changes.
      if (name === undefined && instructions === undefined) {
        throw new Error('updateChatProject: patch must set `name` and/or `instructions`.')
      }
      return readable(await project('update', { projectId, name, instructions }), parseChatProject)
    },
    deleteChatProject: async (projectId) => {
      await project('delete', { projectId })
    },
  }
}
