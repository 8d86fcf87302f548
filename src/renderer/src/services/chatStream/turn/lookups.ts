import type { ChatConversation } from '../../loomwell/chatConversation'
import type { ChatStreamCallbacks } from '../callbacks'
import type { ChatStreamContext } from '../context'
import {
  hydrateTerminalConversation,
  TerminalHydrationError,
  type TerminalTurn,
} from '../hydration'
import { readConversation } from '../reads'
import type { TurnInput } from './state'
import type { TurnRunner } from './step'

/** The reads that tell how a turn stands on the server. */
export function createTurnLookups(
  context: ChatStreamContext,
  callbacks: ChatStreamCallbacks,
  ended: AbortSignal,
  dispatch: (input: TurnInput) => void,
): Pick<TurnRunner, 'read' | 'hydrate'> {
  function offerNotice(turn: TerminalTurn, conversationTitle?: string) {
    const { session, desktop } = context
    const { conversationId, assistantMessageId, terminalStatus } = turn
    if (!desktop || !assistantMessageId || terminalStatus !== 'succeeded' || ended.aborted) return
    if (!callbacks.shouldNotifyOnSuccess?.()) return
    const accessToken = session.accessToken()
    desktop.app
      .notifyChatCompleted({ conversationId, assistantMessageId, conversationTitle, accessToken })
      .catch(() => undefined) // A notice that is not shown is no failure of the turn.
  }

  return {
    read(purpose, { conversationId, turnId }) {
      const answer = (conversation: ChatConversation | null) =>
        dispatch({ type: 'read', purpose, turnId, conversation })
      readConversation(context, conversationId, ended).then(answer, () => answer(null))
    },
    hydrate(turn) {
      hydrateTerminalConversation(context, turn, ended).then(
        (conversation) => {
          offerNotice(turn, conversation.title)
          dispatch({ type: 'hydrated', conversation })
        },
        (failure: unknown) => {
          offerNotice(turn)
          const error = failure instanceof Error ? failure : new TerminalHydrationError(turn)
          dispatch({ type: 'unreadable', error })
        },
      )
    },
  }
}
