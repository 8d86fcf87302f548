/*
 * Offers the chat turns of a session as calls that resolve with the final conversation. Calls that
 * start a turn first look up the local connection for the conversation, build a command and pass
 * it to `follow`, which runs the turn and reports changes to `context.onChange`. Attaching goes to
 * `follow` without a command, and single commands bypass it altogether.
 */
import { uniqueId } from '@shared/ids/uniqueId'
import type { ActiveChatTurn, ChatConversation } from '../loomwell/chatConversation'
import type { ChatStreamCallbacks } from './callbacks'
import { sendChatStreamCommand, type CommandTarget } from './commands'
import type { ChatStreamContext } from './context'
import { localConnectionForTurn } from './desktop'
import type { ChatStreamEventMeta } from './events'
import type { ControlCommand, EditTurn, RegenerateTurn } from './frames'
import { type ChatTurnRun, runChatTurn } from './turn/runner'
import { turnCommand, type ChatTurnRequest } from './turnCommand'

/**
 * The chat turns of one session. Each resolves with the conversation that holds its final answer, and
 * tells everything in between to its callbacks.
 */
export interface ChatStreams {
  /**
   * A request without a conversation id starts a new conversation; aborting `signal` rejects the
   * call.
   */
  streamChatMessage(
    request: ChatTurnRequest,
    callbacks: ChatStreamCallbacks,
    signal?: AbortSignal,
  ): Promise<ChatConversation>
  /** Produces an answer again. */
  streamRegenerateTurn(
    conversationId: string,
    assistantMessageId: string,
    callbacks: ChatStreamCallbacks,
    signal?: AbortSignal,
  ): Promise<ChatConversation>
  /** Answers an edited message anew. */
  streamEditTurn(
    conversationId: string,
    userMessageId: string,
    message: string,
    callbacks: ChatStreamCallbacks,
    signal?: AbortSignal,
  ): Promise<ChatConversation>
  /** Follows a turn that runs already. */
  attachChatConversation(
    conversationId: string,
    activeTurn: ActiveChatTurn,
    callbacks: ChatStreamCallbacks,
    signal?: AbortSignal,
  ): Promise<ChatConversation>
  /** Sends one command apart from any turn stream. */
  sendChatStreamCommand(
    command: ControlCommand,
    target: CommandTarget,
  ): Promise<ChatStreamEventMeta>
  /**
   * Resolves with the acknowledgement of the command, not with the end of the turn.
   */
  cancelChatTurn(
    conversationId: string,
    turnId: string,
    reason?: string,
  ): Promise<ChatStreamEventMeta>
}

export function createChatStreams(context: ChatStreamContext): ChatStreams {
  /** An agent may change anything from one step of its work to the next. */
  function follow({ callbacks, ...run }: ChatTurnRun) {
    // Takes the place of the caller's `onActivity` in the spread below and passes the news on, so
    // the caller misses nothing.
    const onActivity: ChatStreamCallbacks['onActivity'] = (...news) => {
      context.onChange?.()
      callbacks.onActivity?.(...news)
    }
    // Reports a change once more whether the turn succeeded or failed, since its last step may
    // have changed something after the last activity. `finally` accepts an undefined `onChange`.
    return runChatTurn(context, { ...run, callbacks: { ...callbacks, onActivity } }).finally(
      context.onChange,
    )
  }

  /** Runs a command that concerns an answer or a message of a conversation. */
  async function runPrepared(
    command: RegenerateTurn | EditTurn,
    callbacks: ChatStreamCallbacks,
    signal?: AbortSignal,
  ) {
    const conversationId = command.conversation_id
    // Comes before `follow`, so a stop during the look-up ends the call with no turn started. The
    // signal is passed on for that reason.
    const connection = await localConnectionForTurn(context.desktop, conversationId, signal)
    // Without a connection the member is left out, not sent as null.
    const prepared = {
      ...command,
      rule_confirmation_supported: true as const,
      ...(connection && { local_connection_id: connection }),
    }
    return follow({ command: prepared, conversationId, callbacks, signal })
  }

  return {
    async streamChatMessage(request, callbacks, signal) {
      // `||` also turns an empty id into null, so both mean a new conversation.
      const conversationId = request.conversationId || null
      const connection = await localConnectionForTurn(context.desktop, conversationId, signal)
      const command = turnCommand(request, connection)
      return follow({ command, conversationId, callbacks, signal })
    },
    // The key is made once per call, outside the run, so a command sent again after a lost answer
    // carries the same key, while a second call counts as a new wish.
    streamRegenerateTurn: (conversation_id, assistant_message_id, callbacks, signal) =>
      runPrepared(
        {
          type: 'regenerate_turn',
          idempotency_key: uniqueId(),
          conversation_id,
          assistant_message_id,
        },
        callbacks,
        signal,
      ),
    streamEditTurn: (conversation_id, user_message_id, message, callbacks, signal) =>
      runPrepared(
        {
          type: 'edit_turn',
          idempotency_key: uniqueId(),
          conversation_id,
          user_message_id,
          message,
        },
        callbacks,
        signal,
      ),
    // With a null command nothing new is started. The run takes up the given turn after
    // `resume_from_seq`: with 7, it subscribes to what follows number 7.
    attachChatConversation: (conversationId, activeTurn, callbacks, signal) =>
      follow({
        command: null,
        conversationId,
        attach: { activeTurnId: activeTurn.turn_id, resumeFromSeq: activeTurn.resume_from_seq },
        callbacks,
        signal,
      }),
    sendChatStreamCommand: (command, target) => sendChatStreamCommand(context, command, target),
    // The ids go in twice: the command tells the deployment which turn to cancel, and the target
    // tells the sender which turn is meant.
    cancelChatTurn: (conversationId, turnId, reason = 'user_requested') =>
      sendChatStreamCommand(
        context,
        { type: 'cancel_turn', conversation_id: conversationId, turn_id: turnId, reason },
        { conversationId, turnId },
      ),
  }
}
