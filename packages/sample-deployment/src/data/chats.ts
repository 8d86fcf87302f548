import { RULE_TOOL, type ChangeProposal } from '../approvals/proposal.ts'
import { isoTime, type DeploymentClock } from '../clock.ts'
import { conflict, notFound } from '../http/errors.ts'
import { newId } from '../ids.ts'
import type { Person } from './people.ts'
import type { Attachment } from './uploads.ts'

export type ApproveMode = 'manual' | 'auto_review' | 'always'

export interface Citation {
  type: 'loomwell_document' | 'web_search_result'
  index: number
  /** Ten letters or digits; the answer names it as [cite:…]. */
  reference_id: string
  document?: { id: string; path: string; title: string }
  locator?: { quote: string; line_start: number; line_end: number }
  url?: string
  title?: string
  snippet?: string
}

/** A picture that an agent found, which the person may attach. */
interface ImageResult {
  id: string
  alt: string
  thumbnailUrl: string
  attachUrl: string
  sourceUrl: string
  photographer: string
  width: number
  height: number
}

export interface PdfDraft {
  id: string
  type: 'pdf'
  title: string
  estimatedPages: number
  hasCurrentPdf: boolean
  warning?: { message: string }
  previewHtml: string
  currentPdf?: { downloadUrl: string; filename: string }
  scopeType: 'chat'
  scopeId: string
}

interface WorkflowOutputOf<State> {
  workflow_id: string
  title: string
  action: 'created' | 'edited'
  validation_state: State
  issue_count: number
}
/** A workflow that a turn wrote: only a draft yet, bound to a file, or gone. */
export type WorkflowOutput =
  | ({ availability: 'draft' } & WorkflowOutputOf<'validated' | 'invalid'>)
  | ({
      availability: 'available'
      binding_id: string
      document_id: string
      source_path: string
      observed_revision: string
    } & WorkflowOutputOf<'validated' | 'invalid' | 'pending' | 'error' | 'missing'>)
  | { availability: 'unavailable'; workflow_id: string; binding_id: string }

/** A message as it is stored and sent. Members that a message has no use for stay away. */
export interface ChatMessage {
  id: string
  turn_id: string | null
  role: 'user' | 'assistant' | 'system'
  content: string
  completion_status: 'succeeded' | 'failed' | 'stopped' | 'incomplete'
  error_details: string | null
  origin: string | null
  origin_ref: Record<string, unknown> | null
  created_at: string
  attachments?: Attachment[]
  citations?: Citation[]
  activities?: Record<string, unknown>[]
  image_results?: ImageResult[]
  generated_documents?: PdfDraft[]
  quick_actions?: string[]
  quick_actions_status?: 'generating' | 'complete' | 'failed'
  feedback: 'up' | 'down' | null
}

/** How one turn of the agent went, for the work shown above its answer. */
export interface TurnPresentation {
  presentation_id: string
  presentation_kind: 'executed' | 'copied'
  generation_id: string
  conversation_id: string
  chat_turn_id: string
  user_message_id: string
  assistant_message_id: string | null
  status: 'accepted' | 'running' | 'waiting' | 'succeeded' | 'failed' | 'stopped'
  started_at: string
  finished_at: string | null
  active_duration_ms: number | null
  latest_work_sequence: number
  failure_kind: string | null
  final_answer_text: string | null
  workflow_outputs: WorkflowOutput[]
}

/** One step of a turn's work. */
export interface WorkItem {
  work_item_id: string
  presentation_id: string
  conversation_id: string
  generation_id: string
  work_sequence: number
  attempt: number
  round: number
  kind: 'reasoning_summary' | 'assistant_text' | 'activity' | 'status' | 'steering'
  display_state: 'final' | 'preamble' | 'pending' | null
  text?: string
  payload?: Record<string, unknown>
  file_changes?: Record<string, unknown>[]
  created_at: string
}

export interface Conversation {
  id: string
  user_id: string
  project_id: string | null
  title: string
  created_at: string
  updated_at: string
  approve_mode: ApproveMode
  /** Raised by every change of the approve mode. */
  approval_policy_generation: number
  company_wide_search: boolean
  /** The document whose side chat this is. */
  scoped_loomwell_path: string | null
  /** The conversation of which this one is a fork. */
  parent_conversation_id: string | null
  fork_kind: 'checkpoint' | 'edit' | null
  calendar_context: { version: 1 } | null
  last_accepted_user_message_at: string | null
  compaction_state: 'idle' | 'pending' | 'in_progress'
  messages: ChatMessage[]
  presentations: TurnPresentation[]
  work: WorkItem[]
  /** The turn that runs now. */
  active_turn: {
    turn_id: string
    status: string
    resume_from_seq: number
    presentation_id: string
  } | null
  /** Changes that wait for a person, as approval cards show them. */
  pending_proposals: ChangeProposal[]
}

export interface Project {
  id: string
  user_id: string
  name: string
  instructions: string | null
  created_at: string
  updated_at: string
}

type NewConversation = Pick<Conversation, 'title'> &
  Partial<
    Pick<
      Conversation,
      | 'project_id'
      | 'approve_mode'
      | 'company_wide_search'
      | 'scoped_loomwell_path'
      | 'parent_conversation_id'
      | 'fork_kind'
      | 'calendar_context'
    >
  >
type NewMessage = Pick<ChatMessage, 'role' | 'content'> & Partial<ChatMessage>

export interface ChatStore {
  conversations: Conversation[]
  projects: Project[]
  /** A person's own conversation; anybody else's is not there. */
  conversation(id: string, user: Person): Conversation
  project(id: string, user: Person): Project
  start(conversation: NewConversation, user: Person): Conversation
  say(conversation: Conversation, message: NewMessage): ChatMessage
  /** Takes a proposal off the list of those that wait, once `agree` has not refused. */
  settle(
    conversation: Conversation,
    proposalId: string,
    agree?: (proposal: ChangeProposal) => void,
  ): ChangeProposal
}

export function createChatStore(clock: DeploymentClock): ChatStore {
  const now = () => isoTime(clock.now())
  const store: ChatStore = {
    conversations: [],
    projects: [],
    conversation(id, user) {
      const found = store.conversations.find((each) => each.id === id && each.user_id === user.id)
      if (!found) throw notFound('No such conversation')
      return found
    },
    project(id, user) {
      const found = store.projects.find((each) => each.id === id && each.user_id === user.id)
      if (!found) throw notFound('No such project')
      return found
    },
    start(given, user) {
      const conversation: Conversation = {
        id: newId(),
        user_id: user.id,
        project_id: null,
        created_at: now(),
        updated_at: now(),
        approve_mode: 'auto_review',
        approval_policy_generation: 1,
        company_wide_search: false,
        scoped_loomwell_path: null,
        parent_conversation_id: null,
        fork_kind: null,
        calendar_context: null,
        last_accepted_user_message_at: null,
        compaction_state: 'idle',
        messages: [],
        presentations: [],
        work: [],
        active_turn: null,
        pending_proposals: [],
        ...given,
      }
      store.conversations.push(conversation)
      return conversation
    },
    say(conversation, given) {
      const message: ChatMessage = {
        id: newId(),
        turn_id: null,
        completion_status: 'succeeded',
        error_details: null,
        origin: null,
        origin_ref: null,
        created_at: now(),
        feedback: null,
        ...given,
      }
      conversation.messages.push(message)
      conversation.updated_at = message.created_at
      if (message.role === 'user') conversation.last_accepted_user_message_at = message.created_at
      return message
    },
    settle(conversation, proposalId, agree) {
      const waiting = conversation.pending_proposals.find(({ id }) => id === proposalId)
      if (!waiting) throw notFound('This proposal no longer waits for a decision')
      if (Date.parse(waiting.expires_at) <= clock.now()) {
        throw conflict('The time to decide has run out', { code: 'proposal_expired' })
      }
      agree?.(waiting)
      const isOther = (proposal: ChangeProposal) => proposal !== waiting
      conversation.pending_proposals = conversation.pending_proposals.filter(isOther)
      return waiting
    },
  }
  return store
}

/** Whatever was approved under the old mode has to be looked at again. */
export function changeApproveMode(
  conversation: Conversation,
  mode: ApproveMode,
  decided: (proposalId: string, decision: 'allow') => void,
) {
  conversation.approve_mode = mode
  conversation.approval_policy_generation += 1
  if (mode === 'manual') return
  // Nobody would be asked any more, and the agent would wait for ever.
  const isRule = ({ tool_name }: ChangeProposal) => tool_name === RULE_TOOL
  const waiting = conversation.pending_proposals
  conversation.pending_proposals = waiting.filter(isRule)
  for (const proposal of waiting) if (!isRule(proposal)) decided(proposal.id, 'allow')
}

/** A conversation as lists show it. */
export const conversationSummary = (conversation: Conversation) => ({
  id: conversation.id,
  project_id: conversation.project_id,
  title: conversation.title,
  created_at: conversation.created_at,
  updated_at: conversation.updated_at,
  approve_mode: conversation.approve_mode,
  company_wide_search: conversation.company_wide_search,
  calendar_context: conversation.calendar_context,
  last_accepted_user_message_at: conversation.last_accepted_user_message_at,
  compaction_state: conversation.compaction_state,
  active_turn: conversation.active_turn,
})

export const CHAT_CAPABILITIES = { conversation_forks: 1, conversation_checkpoint_forks: 1 }

interface Page {
  limit?: number
  /** Id of the message that the caller has already, to read what stands before it. */
  before?: string
}

/** A whole conversation with its newest messages, or those before a known one. */
export function conversationRecord(conversation: Conversation, { limit, before }: Page = {}) {
  const { messages, presentations } = conversation
  const known = before ? messages.findIndex(({ id }) => id === before) : messages.length
  if (known < 0) throw notFound('No such message')
  const start = limit === undefined ? 0 : Math.max(0, known - limit)
  const page = messages.slice(start, known)
  const shown = new Set(page.map(({ id }) => id))
  return {
    ...conversationSummary(conversation),
    scoped_loomwell_path: conversation.scoped_loomwell_path,
    parent_conversation_id: conversation.parent_conversation_id,
    fork_kind: conversation.fork_kind,
    capabilities: CHAT_CAPABILITIES,
    messages: page,
    messages_next_cursor: start > 0 ? (page[0]?.id ?? null) : null,
    turn_presentations: presentations.filter(
      ({ user_message_id, assistant_message_id }) =>
        shown.has(user_message_id) || shown.has(assistant_message_id ?? ''),
    ),
  }
}
