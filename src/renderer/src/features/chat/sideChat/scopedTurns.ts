/*
 * Starts, edits and steers the turns of a side chat on top of a turn follower. Questions and edits
 * are decided at once from the store and return false when the pane can't take them, while the
 * follower runs the turn on its own. Steering waits for the deployment and copes with a turn that
 * ended in between, by rereading the conversation or by sending the text as a new question.
 * Meanwhile the text is listed in the store's steering.
 */
import { uniqueId } from '@shared/ids/uniqueId'
import { until } from '@renderer/kit/lib/until'
import { latestQuestion } from '@renderer/features/transcript'
import { isSteerMissedTurn } from '@renderer/services/chatStream'
import { createTurnFollower, NOT_STEERABLE, type TurnFollower } from '../turns/createTurnFollower'
import type { TurnPort } from '../turns/turnPort'
import { askedTurn, editedTurn } from '../turns/turnStarts'
import type {
  ScopedChatCore,
  ScopedChatSession,
  ScopedChatSessionSnapshot,
} from './scopedChatTypes'

const NOT_SENT = 'Your message could not be sent. Send it again.'

interface ScopedTurnHost extends ScopedChatCore {
  port: TurnPort
  /** Shows the conversation as the deployment has it by now. */
  reread(): Promise<boolean>
}

export interface ScopedTurns
  extends
    Pick<ScopedChatSession, 'submit' | 'editUserMessage' | 'steer' | 'stop'>,
    Pick<TurnFollower, 'drop' | 'receive'> {}

/** What a person does with the turns of a side chat, one at a time. */
export function createScopedTurns(host: ScopedTurnHost): ScopedTurns {
  const { path, session, store } = host
  const turns = createTurnFollower(host, 'Stopped by user')
  const { follow, drop, receive, stop } = turns

  const takesMessages = ({ isStreaming, status }: ScopedChatSessionSnapshot) =>
    !session.signal.aborted && !isStreaming && status === 'ready'

  const submit: ScopedTurns['submit'] = (text, attachments = [], idempotencyKey) => {
    const message = text.trim()
    if (!message || !takesMessages(store.getState())) return false
    const { conversationId } = store.getState()
    const question = { message, conversationId, attachments: [...attachments], idempotencyKey }
    void follow(askedTurn(host, { ...question, scopedLoomwellPath: path }))
    return true
  }

  /** Waits until the pane takes messages again. Returns whether it still shows that conversation. */
  async function settledIn(conversationId: string | null): Promise<boolean> {
    // A chat's first turn can be steered before its conversation has an id. With null as the
    // starting point, an id that turns up later is therefore no move elsewhere.
    const isElsewhere = () =>
      conversationId !== null && store.getState().conversationId !== conversationId
    await until(store, (now) => isElsewhere() || takesMessages(now))
    // The end of the session empties the store, which would otherwise look like a move to another
    // conversation.
    session.signal.throwIfAborted()
    return !isElsewhere()
  }

  return {
    drop,
    receive,
    stop,
    submit,

    editUserMessage(messageId, text) {
      const { conversationId, messages } = store.getState()
      const message = text.trim()
      if (!conversationId || !takesMessages(store.getState())) return false
      // An edit that differs just in surrounding spaces, such as "Plan " for "Plan", starts no
      // turn.
      const isChanged = latestQuestion(messages)?.text.trim() !== message
      const edit = isChanged && editedTurn(host, conversationId, messages, messageId, message)
      if (!edit) return false
      void follow(edit)
      return true
    },

    async steer(text, attachments = []) {
      const message = text.trim()
      const { canSteer, conversationId } = store.getState()
      if (!message || !canSteer) throw new Error(NOT_STEERABLE)
      const id = uniqueId()
      // Read before the request, as another turn may be current by the time it is answered.
      const steeredTurnId = turns.current()?.turnId
      const sent = { id, text: message, attachments, steeredTurnId }
      store.setState(({ steering }) => ({ steering: [...steering, sent] }))
      // Compares by identity, so two messages with the same text are told apart and a second call
      // removes nothing more.
      const forget = () =>
        store.setState(({ steering }) => ({ steering: steering.filter((each) => each !== sent) }))
      try {
        const { disposition } = await turns.steer({ key: id, text: message, attachments })
        // Done before the wait below, which can last as long as a whole turn, so that an accepted
        // text is no longer shown as on its way.
        forget()
        // The deployment has made a turn of its own of it, which nobody follows yet.
        if (disposition === 'turn' && (await settledIn(conversationId))) await host.reread()
      } catch (failure) {
        // Any other failure goes to the caller, and the text is not sent a second time.
        if (!isSteerMissedTurn(failure)) throw failure
        // The missed turn may still be settling in the pane, and submit would refuse until then.
        // If the pane shows another conversation by now, the text is not sent there.
        if ((await settledIn(conversationId)) && submit(message, attachments)) return
        store.setState({ error: NOT_SENT })
        throw new Error(NOT_SENT)
      } finally {
        // Covers the ways out that throw or resend, where the text is still listed.
        forget()
      }
    },
  }
}
