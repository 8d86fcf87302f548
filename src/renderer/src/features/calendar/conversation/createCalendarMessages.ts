import { uniqueId } from '@shared/ids/uniqueId'
import { sleep } from '@shared/time/clock'
import { createStore } from 'zustand/vanilla'
import {
  activeConversationId,
  activeThread,
  CALENDAR_REUSE_MS,
  type CalendarInput,
  type ChatThreadController,
} from '@renderer/features/chat'
import type { ReadableStore } from '@renderer/kit/lib/readableStore'
import type { StoredValues } from '@renderer/kit/lib/storedValues'
import { isRefusedCommand, isUnansweredCommand } from '@renderer/services/chatStream'
import { isFinalFailure } from '@renderer/services/reading/readUntilAnswered'
import type { Connection } from '@renderer/services/session/connection'
import { type PendingMessage, pendingMessageOf } from './pendingMessage'

const REOPENING_MS = 15_000

/** Also for a socket that fails, of which the reason tells people nothing. */
const UNANSWERED = 'Loomwell did not answer. Your last message may not have been sent.'
const UNKNOWN_OUTCOME = 'The message may have been accepted. Reconcile it before sending another.'

interface CalendarMessagesState {
  /** The conversation is on screen, and takes messages. */
  readonly isOpen: boolean
  readonly isSending: boolean
  /** Sent, and not confirmed yet. */
  readonly pending: PendingMessage | null
  readonly error: string
}

export interface CalendarMessages {
  readonly store: ReadableStore<CalendarMessagesState>
  /**
   * Opens the conversation, and sends what was not confirmed before. `onGone` hears that the deployment has no
   * such conversation of the calendar's (any more). The returned function leaves it.
   */
  start(onGone: () => void): () => void
  /** What cannot be sent now goes into the field. */
  submit(text: string, inputKind: CalendarInput['inputKind']): void
  /** The same message under the same key, so that the deployment takes it once. */
  retry(): void
  /** Gives the unconfirmed message back to the person, to change it or to drop it. */
  takeBack(): void
}

interface CalendarMessagesPorts extends Pick<Connection, 'session' | 'clock'> {
  chat: Pick<
    ChatThreadController,
    | 'store'
    | 'setComposerDraft'
    | 'openCalendarConversation'
    | 'leaveCalendarConversation'
    | 'submitCalendarMessage'
  >
  values: StoredValues
  /** The conversation that the person has chosen; without one the calendar chooses. */
  conversationId?: string
}

const AT_FIRST: CalendarMessagesState = {
  isOpen: false,
  isSending: false,
  pending: null,
  error: '',
}

/** What a person tells the calendar, of which no word is lost. */
export function createCalendarMessages({
  session,
  clock,
  chat,
  values,
  conversationId,
}: CalendarMessagesPorts): CalendarMessages {
  const store = createStore<CalendarMessagesState>()(() => AT_FIRST)
  const stored = pendingMessageOf(session, values)
  let visit = new AbortController()
  let tellGone = () => {}
  visit.abort()

  /** Behind whatever else stands there: a message that was never taken still does. */
  function writeIntoField(text: string) {
    const { key } = activeThread(chat.store.getState())
    chat.setComposerDraft(key, (draft) =>
      draft.trim() === text ? draft : [draft.trimEnd(), text].filter(Boolean).join('\n'),
    )
  }

  /** Returns whether there is a conversation to go on with. */
  async function open(): Promise<boolean> {
    const signal = AbortSignal.any([visit.signal, session.signal])
    while (!signal.aborted) {
      try {
        await chat.openCalendarConversation(conversationId)
        return !signal.aborted
      } catch (failure) {
        if (signal.aborted) return false
        if (conversationId !== undefined && isFinalFailure(failure)) {
          tellGone()
          return false
        }
      }
      await sleep(clock, REOPENING_MS, signal).catch(() => undefined)
    }
    return false
  }

  function resume() {
    try {
      const pending = stored.read()
      if (!pending) return
      // "Move my 3pm to Friday" means something else later.
      const isFresh = clock.now() - (pending.sentAt ?? 0) < CALENDAR_REUSE_MS
      if (isFresh) void send(pending)
      else store.setState({ pending })
    } catch (failure) {
      store.setState({ error: failure instanceof Error ? failure.message : String(failure) })
    }
  }

  async function send(message: PendingMessage) {
    if (store.getState().isSending) return
    stored.write(message)
    store.setState({ isSending: true, pending: message, error: '' })
    try {
      await chat.submitCalendarMessage(message)
      stored.remove(message)
      store.setState({ pending: null })
    } catch (failure) {
      if (session.signal.aborted) return
      const reason = (failure instanceof Error && failure.message) || UNKNOWN_OUTCOME
      store.setState({ error: isUnansweredCommand(failure) ? UNANSWERED : reason })
      if (isRefusedCommand(failure)) await acceptRefusal(message)
    } finally {
      store.setState({ isSending: false })
    }
  }

  /** The reason may be that the conversation is gone. Whoever has left finds the message when they come back. */
  async function acceptRefusal(message: PendingMessage) {
    if (await open()) giveBack(message)
  }

  function giveBack(message: PendingMessage) {
    stored.remove(message)
    store.setState({ pending: null })
    writeIntoField(message.prompt)
  }

  return {
    store,
    start(onGone) {
      const own = (visit = new AbortController())
      tellGone = onGone
      void open().then((isOpen) => {
        if (!isOpen) return
        store.setState({ isOpen: true })
        resume()
      })
      return () => {
        own.abort()
        chat.leaveCalendarConversation()
        store.setState({ isOpen: false })
      }
    },
    submit(text, inputKind) {
      const prompt = text.trim()
      if (!prompt) return
      const { isOpen, isSending, pending } = store.getState()
      if (!isOpen || isSending || pending) return writeIntoField(prompt)
      const state = chat.store.getState()
      void send({
        prompt,
        key: uniqueId(),
        inputKind,
        intent: conversationId === undefined ? 'automatic' : 'explicit_resume',
        conversationId: conversationId ?? activeConversationId(state),
        approveMode: activeThread(state).approveMode,
        sentAt: clock.now(),
      })
    },
    retry() {
      const { pending } = store.getState()
      if (pending) void send({ ...pending, sentAt: clock.now() })
    },
    takeBack() {
      const { isSending, pending } = store.getState()
      if (!pending || isSending) return
      store.setState({ error: '' })
      giveBack(pending)
    },
  }
}
