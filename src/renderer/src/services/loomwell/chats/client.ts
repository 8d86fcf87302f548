/*
 * Turns calls about conversations and their projects into named commands or JSON posts of the
 * transport, and judges the answers before callers see them. An answer arrives as `unknown`;
 * `admit` runs a parser over it and throws `InvalidAnswerError` when that gives null. Entries of a
 * list are treated more gently: one that cannot be read is left out and the rest still arrives.
 * Methods that promise `unknown` hand the answer on unjudged, and deletions drop it. The client
 * keeps nothing between calls, so the caller holds the cursors.
 */
import { anything, filledText, having, listOf, type Check } from '@shared/json/checks'
import { isRecord, textOf, type JsonRecord } from '@shared/json/records'
import { encodeIdentifier } from '@shared/loomwellProtocol'
import type { ApproveMode } from '../../chatStream'
import { isChatConversation } from '../../chatStream/conversation'
import type { ChatConversation } from '../chatConversation'
import { InvalidAnswerError } from '../invalidAnswer'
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
 * Sent to the list command member by member, so a member added here travels under the same name.
 */
interface PageRequest {
  limit: number
  /** One group: a project, or null for conversations outside every project. All groups when left out. */
  projectId?: string | null
  /** The group's cursor. */
  before?: string
}

export interface ConversationPage {
  conversations: ConversationSummary[]
  /** Where each listed group goes on; `project_id` is null for conversations outside every project. */
  pages: { project_id: string | null; next_cursor: string | null }[]
}

/** Continues a conversation as another one, from a message on or with that message changed. */
export type ForkRequest = {
  /**
   * Snake case, because the request becomes the JSON body of the post without any mapping.
   */
  checkpoint_message_id: string
  /** The same for every try. */
  idempotency_key: string
} & ({ fork_kind: 'checkpoint' } | { fork_kind: 'edit'; edited_message: string })

/**
 * Posted as it stands. By its type, a binding can accompany an allowance but not a denial.
 */
export type ProposalDecision =
  { decision: 'deny' } | { decision: 'allow'; native_main_binding?: JsonRecord }

/** Conversations and the projects that group them. Turns run over the chat stream. */
export interface ChatClient {
  listChatConversationPage(request: PageRequest): Promise<ConversationPage>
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
  compactChatConversation(
    conversationId: string,
    instructions: string | null,
  ): Promise<ConversationSummary>
  createConversationFork(
    conversationId: string,
    request: ForkRequest,
  ): Promise<{ conversation_id: string }>

  getAutoReviewStatus(): Promise<AutoReviewStatus>
  getChatApproveStatus(conversationId: string, signal: AbortSignal): Promise<ChatApproveStatus>
  /** Refused when the policy has changed since `expectedPolicyGeneration`. */
  updateChatConversationApproveMode(
    conversationId: string,
    change: { approveMode: ApproveMode; expectedPolicyGeneration: number },
    signal: AbortSignal,
  ): Promise<unknown>
  /**
   * The answer is not checked, so a caller that wants to read it has to narrow it first.
   */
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
   * Sends the members of the patch and no others: a new name leaves the instructions unmentioned,
   * while instructions of null are sent as null.
   */
  updateChatProject(
    projectId: string,
    patch: { name: string } | { instructions: string | null },
  ): Promise<ChatProject>
  deleteChatProject(projectId: string): Promise<void>
}

/**
 * Checks that the list is there, not what is in it: a stricter entry check would reject a whole
 * page for one bad conversation, which `listed` can simply drop.
 */
const hasConversations = having({ conversations: listOf(anything) })
const hasForkId = having({ conversation_id: filledText })
const hasEfforts = having({ allowed_efforts: listOf(anything) })

/**
 * Null is the one sign of failure, so an empty list or a 0 passes. A parser for which null is a
 * proper result cannot be used here.
 */
function admit<T>(parse: (answer: unknown) => T | null, answer: unknown): T {
  const parsed = parse(answer)
  if (parsed === null) throw new InvalidAnswerError('The deployment sent an unexpected answer.')
  return parsed
}

/**
 * Makes a parser for `admit` out of a yes-or-no check. The answer itself comes back, not a copy,
 * so members that the check does not name stay on it.
 */
const sound =
  <T>(check: Check<T>) =>
  (answer: unknown): T | null =>
    check(answer) ? answer : null

/**
 * The deployment says once per page whether it can fork, and this copies it to each summary.
 * Summaries from renaming, moving or compacting do not pass here and come without
 * `forks_supported`.
 */
function parseConversationPage(answer: unknown): ConversationPage {
  // Widened to a plain record to reach `capabilities` and `pages`, which the check does not cover.
  // Both may be missing: without `pages` the list of groups is empty. An empty `project_id` or
  // cursor becomes null.
  const page: JsonRecord = admit(sound(hasConversations), answer)
  // Exactly the number 1 counts; true, "1" or 2 leave forks unsupported.
  const forks = isRecord(page.capabilities) && page.capabilities.conversation_forks === 1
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

export function createChatClient({
  loomwellInvoke: call,
  fetchLoomwellJson,
}: Pick<LoomwellTransport, 'loomwellInvoke' | 'fetchLoomwellJson'>): ChatClient {
  // The command name is put together here, 'list' giving `loomwell_chat_conversation_list`, so a
  // search for a full name does not lead to its caller.
  const conversation = (action: string, args: JsonRecord, signal?: AbortSignal) =>
    call(`loomwell_chat_conversation_${action}`, args, signal)
  const project = (action: string, args: JsonRecord = {}) =>
    call(`loomwell_chat_project_${action}`, args)
  /** Some requests leave the page itself, in the program too. */
  const post = (conversationId: string, path: string, jsonBody: object, signal?: AbortSignal) =>
    fetchLoomwellJson(`/chat-conversations/${encodeIdentifier(conversationId)}/${path}`, {
      method: 'POST',
      jsonBody,
      signal,
    })

  return {
    // The copy keeps a `projectId` of null apart from one that was left out, which ask for
    // different groups.
    listChatConversationPage: async (request) =>
      parseConversationPage(await conversation('list', { ...request })),
    // The default lets a caller give no message window; both members are then undefined. The
    // command knows them by other names than the callers do.
    getChatConversation: async (conversationId, signal, { limit, before } = {}) => {
      const page = { messageLimit: limit, messagesBefore: before }
      return admit(
        sound(isChatConversation),
        await conversation('get', { conversationId, ...page }, signal),
      )
    },
    resolveScopedChatConversation: async (scopedLoomwellPath, messageLimit) =>
      admit(
        sound(isChatConversation),
        await conversation('scoped_resolve', { scopedLoomwellPath, messageLimit }),
      ),
    // Shares the update command with moving, but mentions no project.
    renameChatConversation: async (conversationId, title) =>
      admit(parseConversationSummary, await conversation('update', { conversationId, title })),
    // Since null is a real target here, `setProjectId` goes along to say that the project is meant
    // to be set. Renaming sends neither member.
    moveChatConversation: async (conversationId, projectId) =>
      admit(
        parseConversationSummary,
        await conversation('update', { conversationId, projectId, setProjectId: true }),
      ),
    // Waits for the command, so that a failure reaches the caller, and drops its answer.
    deleteChatConversation: async (conversationId) => {
      await conversation('delete', { conversationId })
    },
    compactChatConversation: async (conversationId, instructions) =>
      admit(
        parseConversationSummary,
        await conversation('compact', { conversationId, instructions }),
      ),
    // The new conversation is not loaded here; the caller gets its id, along with whatever else
    // the answer held.
    createConversationFork: async (conversationId, request) =>
      admit(sound(hasForkId), await post(conversationId, 'forks', request)),

    getAutoReviewStatus: async () =>
      admit(sound(isAutoReviewStatus), await call('loomwell_auto_review_status', {})),
    getChatApproveStatus: async (conversationId, signal) =>
      admit(
        sound(isApproveStatus),
        await conversation('approve_status', { conversationId }, signal),
      ),
    updateChatConversationApproveMode: (conversationId, change, signal) =>
      conversation('approve_mode', { conversationId, ...change }, signal),
    // The proposal id is a path segment of its own, so it is encoded here as `post` encodes the
    // conversation id.
    decideChangeProposal: (conversationId, proposalId, decision, signal) =>
      post(conversationId, `proposals/${encodeIdentifier(proposalId)}/decision`, decision, signal),
    // For a new conversation the argument is left out altogether rather than sent as null.
    getChatReasoningCapabilities: async (conversationId) =>
      admit(
        sound(hasEfforts),
        await call(
          'loomwell_chat_reasoning_capabilities',
          conversationId ? { conversationId } : {},
        ),
      ),

    // Here the answer is the list itself, not a record around it. Anything but a list throws,
    // while of three entries with one lacking an id, two projects come back.
    listChatProjects: async () =>
      listed(admit(sound(listOf(anything)), await project('list')), parseChatProject),
    createChatProject: async (name) => admit(parseChatProject, await project('create', { name })),
    // Unlike in the list, a single project that cannot be read is an error, since there is nothing
    // else to return.
    updateChatProject: async (projectId, patch) =>
      admit(parseChatProject, await project('update', { projectId, ...patch })),
    deleteChatProject: async (projectId) => {
      await project('delete', { projectId })
    },
  }
}
