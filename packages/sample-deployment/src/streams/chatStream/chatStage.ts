/*
 * Turns what an agent does during one turn into live events on the chat log and into numbered work
 * items on the conversation. Thoughts, texts and finished tool calls take both ways, while pieces
 * that are still streaming and tools that are still running go to the log alone. The attempt, the
 * round and the number of open waits are held in the closure, so a stage must not be shared
 * between turns. The answer and the extras gather here until the turn ends and are then read from
 * outside.
 */
import {
  blankProposal,
  proposalFor,
  RULE_TOOL,
  type BlankProposal,
  type ChangeProposal,
} from '../../approvals/proposal.ts'
import { isoTime, SECOND } from '../../clock.ts'
import type { Citation, WorkItem } from '../../data/chats.ts'
import { nameOf, type KnowledgeNode } from '../../data/knowledge/nodes.ts'
import { newId } from '../../ids.ts'
import type { Activity, Proposal } from '../../stories/agent.ts'
import type { Stage } from '../../stories/createAgent.ts'
import type { AnswerExtras } from '../../stories/chat/chatAgent.ts'
import { sha256 } from '../../sha256.ts'
import type { World } from '../../world.ts'
import type { Turn } from './chatTurns.ts'
import type { ChatLog } from './log.ts'

const REVIEW_TIME = 2 * SECOND

type WaitingStatus = 'awaiting_approval' | 'awaiting_local_tool' | 'waiting_for_subagents'

/** A conversation as the place of a story: events for whoever watches, work items for later. */
export interface ChatStage extends Stage {
  /** What the stored answer holds when the turn ends. */
  readonly extras: AnswerExtras
  /** The text of the answer, once it is complete. */
  readonly text: string
  note(item: Pick<WorkItem, 'kind'> & Partial<WorkItem>): void
  tell(type: string, payload?: Record<string, unknown>): void
  /** Whether a person, or who decides in their place, allows what is proposed. */
  approval(propose: (blank: BlankProposal) => ChangeProposal): Promise<boolean>
  /** Says what the turn waits for until that has happened. */
  whileWaiting<T>(status: WaitingStatus, event: Promise<T>): Promise<T>
}

export function createChatStage(
  { conversation, id: turnId, presentation, user }: Turn,
  log: ChatLog,
  { clock, data, settings }: Pick<World, 'clock' | 'data' | 'settings'>,
): ChatStage {
  const extras: AnswerExtras = { activities: [], citations: [], quick_actions: [] }
  let answer = ''
  let attempt = 1
  let round = 1
  let hasActed = false

  /** A thought or a text after tool calls begins the next round. */
  function beginRound() {
    // Two calls in a row stay in one round, since the flag is merely set again. A thought, two
    // calls and then two texts get the rounds 1, 1, 1, 2, 2.
    if (hasActed) round += 1
    hasActed = false
  }
  // Takes the proposal first and the blank later, because the blank with its ids is made inside
  // approval. The base revision is null when the person has no document at that path.
  const contentProposal =
    ({ content, path, tool }: Proposal) =>
    (blank: BlankProposal) =>
      proposalFor(
        blank,
        tool,
        { affected_paths: [path], surface: 'loomwell' },
        { resulting_content: content },
        {
          intent: 'content',
          preview_kind: 'content',
          canonical_args_hash: sha256(path + content),
          base_revision: data.knowledge.find(path, user)?.revision ?? null,
        },
      )
  /** How many things the turn waits for at once. */
  let waits = 0

  const stage: ChatStage = {
    extras,
    get text() {
      return answer
    },
    note(item) {
      // Counted up before the item is built, so a presentation that starts at 0 numbers its first
      // item 1.
      presentation.latest_work_sequence += 1
      // The item is spread last, so a caller can replace a default, as written does with
      // display_state.
      conversation.work.push({
        work_item_id: newId(),
        presentation_id: presentation.presentation_id,
        conversation_id: conversation.id,
        generation_id: presentation.generation_id,
        work_sequence: presentation.latest_work_sequence,
        attempt,
        round,
        display_state: null,
        created_at: isoTime(clock.now()),
        ...item,
      })
    },
    tell: (type, payload) => log.record(turnId, type, payload),
    async whileWaiting(status, event) {
      const { active_turn } = conversation
      // Runs before the first await, so the status has changed by the time the caller gets its
      // promise.
      if (active_turn) active_turn.status = status
      waits += 1
      const result = await event
      waits -= 1
      // With two waits open, the first to end leaves the count at 1 and the status as it is; the
      // second brings it to 0 and the turn runs again.
      if (active_turn && waits === 0) active_turn.status = 'running'
      return result
    },
    thinking: (phase, piece) => log.reason(turnId, phase, piece),
    thought(phase, text) {
      beginRound()
      log.reasoned(turnId, phase)
      stage.note({ kind: 'reasoning_summary', text })
    },
    writing: (piece) => log.write(turnId, piece),
    written(text, kind) {
      beginRound()
      stage.note({ kind: 'assistant_text', display_state: kind, text })
      // A final text replaces the answer instead of adding to it. Without one the answer stays an
      // empty string.
      if (kind === 'final') answer = text
    },
    using: (activity) => stage.tell('activity', activity),
    used(activity) {
      hasActed = true
      stage.tell('activity', activity)
      const stored = storedActivity(activity)
      extras.activities.push(stored)
      stage.note({ kind: 'activity', payload: stored })
    },
    cite: (node, passage) => cite(node, passage, extras.citations),
    decision: (proposal) => stage.approval(contentProposal(proposal)),
    async approval(propose) {
      const { generation_id } = presentation
      const proposal = propose(blankProposal(conversation, turnId, generation_id, clock.now()))
      const { id: proposal_id, tool_name } = proposal
      // What reviewers go by is for people alone to say.
      const mode = tool_name === RULE_TOOL ? 'manual' : conversation.approve_mode
      if (mode === 'always') return true
      // When the setting is off, this mode falls through to a person's decision below.
      if (mode === 'auto_review' && settings.autoReview) {
        stage.tell('approval_requested', { proposal_id, state: 'pending_auto_review' })
        await new Promise<void>((done) => void clock.after(REVIEW_TIME, done))
        stage.tell('approval_decision', { proposal_id, state: 'succeeded' })
        return true
      }
      // The decision is asked for before the proposal is listed and announced, so the wait is
      // already there when somebody answers the event.
      const decided = data.decision(proposal_id)
      conversation.pending_proposals.push(proposal)
      stage.tell('approval_requested', { proposal_id, state: 'pending_human' })
      // Whatever the decision says other than 'allow' counts as a refusal.
      const isAllowed = (await stage.whileWaiting('awaiting_approval', decided)) === 'allow'
      stage.tell('approval_decision', { proposal_id, state: isAllowed ? 'succeeded' : 'denied' })
      return isAllowed
    },
    startedOver(number, details) {
      // Items noted from here on carry the new attempt, while those already stored keep theirs.
      attempt = number
      log.reset(turnId, { ...details, attempt })
    },
    failed: (_kind, message) => stage.tell('error', { message }),
  }
  return stage
}

/** While it happens, a changed file says its own kind where a stored activity names the activity. */
function storedActivity({ activity: type, type: entity_type, ...rest }: Activity) {
  // An activity 'file_change' of type 'document' is stored with type 'file_change' and entity_type
  // 'document'. Without a type of its own it gets no entity_type at all.
  return { ...rest, type, ...(entity_type ? { entity_type } : {}) }
}

function cite(node: KnowledgeNode, passage: string, citations: Citation[]): string {
  // The id follows from the document and the passage, so citing the same passage again gives the
  // same mark and adds no second entry.
  const reference_id = sha256(node.id + passage).slice(0, 10)
  const line = node.content.split('\n').findIndex((each) => each.includes(passage)) + 1
  if (!citations.some((citation) => citation.reference_id === reference_id)) {
    citations.push({
      type: 'loomwell_document',
      reference_id,
      index: citations.length + 1,
      document: { id: node.id, path: node.path, title: titleOf(node) },
      locator: { quote: passage, line_start: line, line_end: line },
    })
  }
  return `[cite:${reference_id}]`
}

/**
 * The first line that starts with a single # and a space gives the title, wherever it stands; a
 * line with ## does not match. Otherwise it is the file name without .md.
 */
const titleOf = ({ content, path }: KnowledgeNode) =>
  /^# (.+)$/m.exec(content)?.[1] ?? nameOf(path).replace(/\.md$/, '')
