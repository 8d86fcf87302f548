import { type AgentRunApproval, isAgentRunApproval } from '@renderer/features/approvals'
import type { AgentRunEvent } from '@renderer/services/loomwell/agentRuns/events'
import type { AgentRun } from '@renderer/services/loomwell/agentRuns/runRecords'
import { createChatClient } from '@renderer/services/loomwell/chats/chatClient'
import { readUntilAnswered } from '@renderer/services/loomwell/readUntilAnswered'
import type { Connection } from '@renderer/services/session/connection'
import { askedApproval } from './runApproval'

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

  async function read(asked: AgentRunApproval, conversationId: string) {
    const { pending_background_approvals: pending = [] } = await readUntilAnswered(
      () => client.getChatApproveStatus(conversationId, signal),
      signal,
      clock,
    )
    return pending
      .filter(isAgentRunApproval)
      .find(({ id, action_hash }) => id === asked.id && action_hash === asked.action_hash)
  }

  return (run: AgentRun, events: readonly AgentRunEvent[]): AgentRunApproval | null => {
    const asked = askedApproval(run, events)
    if (!asked) return null
    const key = [asked.id, asked.action_hash, asked.policy_generation].join()
    const known = approvals.get(key)
    if (known !== undefined) return known
    approvals.set(key, null)
    void read(asked, run.conversation_id)
      .catch(() => undefined)
      .then((whole) => {
        approvals.set(key, whole ?? asked)
        if (!signal.aborted) onRead()
      })
    return null
  }
}
