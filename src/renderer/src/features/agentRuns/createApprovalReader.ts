import { backoff, type BackoffRule } from '@shared/time/backoff'
import { sleep } from '@shared/time/clock'
import { type AgentRunApproval, isAgentRunApproval } from '@renderer/features/approvals'
import type { AgentRunEvent } from '@renderer/services/loomwell/agentRuns/events'
import type { AgentRun } from '@renderer/services/loomwell/agentRuns/runRecords'
import { createChatClient } from '@renderer/services/loomwell/chats/chatClient'
import type { Connection } from '@renderer/services/session/connection'
import { untilReturn } from '@renderer/services/session/returns'
import { isOver } from './agentRun'
import { runText } from './runText'

const WAITS: BackoffRule = { baseMs: 1000, maxExponent: 5, ceilingMs: 30_000, jitter: 0.2 }

const keyOf = ({ id, action_hash, policy_generation }: AgentRunApproval) =>
  [id, action_hash, policy_generation].join()

interface ApprovalReaderPorts extends Pick<Connection, 'transport' | 'clock'> {
  signal: AbortSignal
  onRead(): void
}

/**
 * Finds what a run waits for. Its log has one sentence; the chat that sent it has the whole effect, which
 * is read before anybody may say yes.
 */
export function createApprovalReader({ transport, clock, signal, onRead }: ApprovalReaderPorts) {
  const client = createChatClient(transport)
  /** By id and what exactly is asked; null while it is read. */
  const approvals = new Map<string, AgentRunApproval | null>()
  /** What the run on screen waits for now. */
  let awaited: string | null = null

  async function read(asked: AgentRunApproval, conversationId: string) {
    const status = await client.getChatApproveStatus(conversationId, signal)
    const { pending_background_approvals: pending = [] } = status
    return pending
      .filter(isAgentRunApproval)
      .find(
        ({ id, run_id, action_hash }) =>
          id === asked.id && run_id === asked.run_id && action_hash === asked.action_hash,
      )
  }

  /** Until the deployment has answered, there may be more to it than the sentence. */
  async function renew(asked: AgentRunApproval, conversationId: string) {
    const key = keyOf(asked)
    for (let attempt = 0; awaited === key && !signal.aborted; attempt += 1) {
      const waits = untilReturn(clock)
      const before = approvals.get(key)
      try {
        const whole = await read(asked, conversationId)
        approvals.set(key, whole ?? (before?.isPartial ? asked : (before ?? asked)))
        return onRead()
      } catch {
        if (!before) approvals.set(key, { ...asked, isPartial: true })
        if (!signal.aborted) onRead()
      }
      await sleep(waits, backoff(attempt, WAITS), signal).catch(() => undefined)
    }
  }

  return {
    approvalOf(run: AgentRun, events: readonly AgentRunEvent[]): AgentRunApproval | null {
      const asked = askedApproval(run, events)
      const key = asked && keyOf(asked)
      const isNew = awaited !== key
      awaited = key
      if (!asked || !key) return null
      const known = approvals.get(key) ?? null
      if (isNew && (!known || known.isPartial)) void renew(asked, run.conversation_id)
      return known
    },
    /** After a decision that was not confirmed: it may be taken again once it is listed again. */
    renew: (approval: AgentRunApproval, conversationId: string) =>
      void renew(approval, conversationId),
  }
}

/** What a run waits for, as far as its log tells; null while it waits for nothing. */
function askedApproval(run: AgentRun, events: readonly AgentRunEvent[]): AgentRunApproval | null {
  // A run that was stopped while it waited says no more of it.
  if (isOver(run)) return null
  const asked = events.findLast(({ kind }) => kind === 'approval')
  if (asked?.kind !== 'approval' || asked.data.state !== 'pending') return null
  const { approval_id, tool_call_id, action_hash, policy_generation, message } = asked.data
  return {
    id: approval_id,
    run_id: run.id,
    parent_turn_id: run.parent_turn_id,
    tool_call_id,
    action_hash,
    policy_generation,
    safe_preview: {
      operation: 'controlledAction',
      summary: runText(message, 2000) ?? 'Approval is required.',
    },
    state: 'pending',
  }
}
