import { until } from '@renderer/kit/lib/until'
import { isSteerMissedTurn } from '@renderer/services/chatStream'
import type { ActiveChatTurn, ChatConversation } from '@renderer/services/loomwell/chatConversation'
import type { ScopedChatSession, ScopedChatSessionSnapshot } from './scopedChatTypes'
import { createTurnFollower, type TurnFollower, type TurnHost } from './turnFollower'
import { askedTurn, attachedTurn, editedTurn } from './turnStarts'

const NOT_STEERABLE = 'The running response is not ready for steering.'
const NOT_SENT = 'Your message could not be sent. Send it again.'

export interface ScopedTurns
  extends
    Pick<ScopedChatSession, 'submit' | 'editUserMessage' | 'steer' | 'stop'>,
    Pick<TurnFollower, 'drop' | 'leave'> {
  attachToActiveTurn(conversation: ChatConversation, activeTurn: ActiveChatTurn): void
}

/** What a person does with the turns of a side chat, one at a time. */
export function createScopedTurns(host: TurnHost): ScopedTurns {
  const { session, store } = host
  const { follow, drop, leave, current } = createTurnFollower(host)

  const takesMessages = ({ isStreaming, status }: ScopedChatSessionSnapshot) =>
    !session.signal.aborted && !isStreaming && status === 'ready'

  const submit: ScopedTurns['submit'] = (text, attachments = []) => {
    const message = text.trim()
    if (!message || !takesMessages(store.getState())) return false
    void follow(askedTurn(host, message, attachments))
    return true
  }

  /** Waits until the pane takes messages again. Answers whether it still shows that conversation. */
  async function settledIn(conversationId: string | null): Promise<boolean> {
    const isElsewhere = () =>
      conversationId !== null && store.getState().conversationId !== conversationId
    await until(store, (now) => isElsewhere() || takesMessages(now))
    session.signal.throwIfAborted()
    return !isElsewhere()
  }

  return {
    drop,
    leave,
    submit,

    editUserMessage(messageId, text) {
      const message = text.trim()
      const edit =
        message && takesMessages(store.getState()) && editedTurn(host, messageId, message)
      if (!edit) return false
      void follow(edit)
      return true
    },

    attachToActiveTurn(conversation, activeTurn) {
      void follow(attachedTurn(host, conversation, activeTurn))
    },

    async steer(text, attachments = []) {
      const message = text.trim()
      const { canSteer, conversationId } = store.getState()
      const controls = current()?.controls
      if (!message || !controls || !canSteer) throw new Error(NOT_STEERABLE)
      try {
        const { disposition } = await controls.steerTurn(message, [...attachments])
        // The deployment has made a turn of its own of it, which nobody follows yet.
        if (disposition === 'turn' && (await settledIn(conversationId))) await host.reread()
      } catch (failure) {
        if (!isSteerMissedTurn(failure)) throw failure
        if ((await settledIn(conversationId)) && submit(message, attachments)) return
        store.setState({ error: NOT_SENT })
        throw new Error(NOT_SENT)
      }
    },

    async stop() {
      const turn = current()
      if (!turn?.controls) return
      await turn.controls.cancelTurn('Stopped by user')
      if (current() !== turn) return
      store.setState({ canSteer: false })
      // The deployment has stopped it; without its word on what is left, what was written stays.
      if (!(await host.reread()) && current() === turn) leave()
    },
  }
}
