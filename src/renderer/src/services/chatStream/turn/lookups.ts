/*
 * Starts the server reads of a turn and feeds each outcome back as an input instead of returning
 * it, so that the reducer alone decides what an answer means. Both reads are handed the signal
 * that fires when the turn has its result.
 */
import type { ChatConversation } from '../../loomwell/chatConversation'
import { isNotFound } from '../../loomwell/transport'
import type { ChatStreamContext } from '../context'
import { hydrateTerminalConversation, TerminalHydrationError } from '../hydration'
import { readConversation } from '../reads'
import type { TurnInput } from './state'
import type { TurnRunner } from './step'

/** The reads that tell how a turn stands on the server. */
export function createTurnLookups(
  context: ChatStreamContext,
  ended: AbortSignal,
  dispatch: (input: TurnInput) => void,
): Pick<TurnRunner, 'read' | 'hydrate'> {
  return {
    read(purpose, { conversationId, turnId }) {
      const answer = (conversation: ChatConversation | null) =>
        dispatch({ type: 'read', purpose, turnId, conversation })
      // Only a missing conversation becomes gone. Another failure counts as a read without a
      // conversation, which a resync, for one, answers by scheduling the next look.
      readConversation(context, conversationId, ended).then(answer, (failure: unknown) =>
        isNotFound(failure) ? dispatch({ type: 'gone', error: failure }) : answer(null),
      )
    },
    hydrate(turn) {
      hydrateTerminalConversation(context, turn, ended).then(
        (conversation) => dispatch({ type: 'hydrated', turn, conversation }),
        (failure: unknown) => {
          const error = failure instanceof Error ? failure : new TerminalHydrationError(turn)
          dispatch({ type: 'unreadable', turn, error })
        },
      )
    },
  }
}
