import { createSerialQueue } from '@shared/async/queue'
import type { StoreApi } from 'zustand/vanilla'
import type { ReasoningEffort } from '@renderer/services/chatStream'
import { createChatClient } from '@renderer/services/loomwell/chats/chatClient'
import type { WorkspacePorts } from '@renderer/services/workspace/workspacePorts'
import type { ReasoningEffortController } from '../reasoningEffort'
import type { TurnFollower } from '../turns/createTurnFollower'
import type { ChatThreadState } from './chatSessionTypes'
import type { ThreadTurns } from './threadTurns'

interface LiveReasoningPorts extends Pick<WorkspacePorts, 'connection' | 'status'> {
  reasoning: Pick<ReasoningEffortController, 'onChosen'>
  turns: ThreadTurns
}

/** What a person chose while a turn ran that has no name yet. */
interface Choice {
  effort: ReasoningEffort
  follower: TurnFollower
  turn: ReturnType<TurnFollower['current']>
}

/** Gives the turn on screen as much thought as its person chooses while it runs. */
export function followReasoningChoice(
  store: StoreApi<ChatThreadState>,
  { connection, status, reasoning, turns }: LiveReasoningPorts,
): void {
  const oneByOne = createSerialQueue()
  let waiting: Choice | null = null

  reasoning.onChosen((effort) => {
    const { activeChatKey: key } = store.getState()
    const follower = key === null ? null : turns.of(key)
    waiting = follower && { effort, follower, turn: follower.current() }
    sendWaiting()
  })
  store.subscribe(sendWaiting)

  function sendWaiting() {
    const choice = waiting
    if (!choice) return
    const current = connection()
    if (!current || !isRunning(choice)) {
      waiting = null
      return
    }
    const { conversationId, turnId } = choice.turn ?? {}
    if (!conversationId || !turnId) return
    waiting = null
    const client = createChatClient(current.transport)
    void oneByOne(async () => {
      if (!isRunning(choice)) return
      try {
        await client.updateTurnReasoning(conversationId, turnId, choice.effort)
      } catch {
        if (!current.session.signal.aborted && isRunning(choice)) status.showError(NOT_UPDATED)
      }
    })
  }
}

const NOT_UPDATED =
  'Could not update Thinking for the running turn. Your selection still applies to the next message.'

const isRunning = ({ follower, turn }: Choice): boolean =>
  turn !== null && follower.current() === turn && !turn.stop && !turn.isOver
