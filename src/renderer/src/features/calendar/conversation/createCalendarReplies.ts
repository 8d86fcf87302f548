import { createStore } from 'zustand/vanilla'
import { activeThread, type ChatThreadController } from '@renderer/features/chat'
import type { Transcript } from '@renderer/features/transcript'
import type { ReadableStore } from '@renderer/kit/lib/readableStore'
import type { CalendarMessages } from './createCalendarMessages'

export interface CalendarRepliesState {
  /** The conversation can be seen. */
  readonly isShown: boolean
  /** How an answer has ended that nobody has seen. */
  readonly unseen: 'ready' | 'stopped' | null
  /** The last message before the question: what follows is the answer. */
  readonly lastBefore: string | null
}

/** Follows what the calendar answers and does, whether or not its conversation can be seen. */
export interface CalendarReplies {
  readonly store: ReadableStore<CalendarRepliesState>
  /** `onCalendarChanged` hears when the agent works in a calendar, and once more when it is done. */
  start(messages: Pick<CalendarMessages, 'store'>, onCalendarChanged: () => void): () => void
  show(isShown: boolean): void
  /** Somebody knows of the answer, or it is too old to matter. */
  forget(): void
}

export function createCalendarReplies(chat: Pick<ChatThreadController, 'store'>): CalendarReplies {
  const store = createStore<CalendarRepliesState>()(() => ({
    isShown: false,
    unseen: null,
    lastBefore: null,
  }))
  const changes = new Set<string>()
  let isAwaited = false

  const shown = () => activeThread(chat.store.getState())

  /** Whether there are any that were not known. */
  function noteChanges(transcript: Transcript): boolean {
    const before = changes.size
    for (const operation of changesIn(transcript)) changes.add(operation)
    return changes.size > before
  }

  function turnEnded(status: string) {
    if (isAwaited && !store.getState().isShown) {
      store.setState({ unseen: status === 'error' || status === 'cancelled' ? 'stopped' : 'ready' })
    }
    isAwaited = false
  }

  return {
    store,
    start(messages, onCalendarChanged) {
      const ends = [
        chat.store.subscribe((state, before) => {
          const [now, then] = [activeThread(state), activeThread(before)]
          if (now.messages !== then.messages && noteChanges(now.messages)) onCalendarChanged()
          const hasEnded = then.status === 'streaming' && now.status !== 'streaming'
          if (!hasEnded || now.key !== then.key) return
          // Not every change is told while the agent works.
          onCalendarChanged()
          turnEnded(now.status)
        }),
        messages.store.subscribe(({ isSending, pending }, before) => {
          if (isSending === before.isSending) return
          isAwaited = isSending || (isAwaited && pending === null)
          if (isSending) store.setState({ lastBefore: shown().messages.at(-1)?.id ?? null })
        }),
      ]
      return () => ends.forEach((end) => end())
    },
    show: (next) => store.setState({ isShown: next, unseen: null }),
    forget() {
      isAwaited = false
      store.setState({ unseen: null })
    },
  }
}

/** What the running turn does in the calendar. */
function changesIn(transcript: Transcript): string[] {
  const last = transcript.at(-1)
  const activities = last?.kind === 'live' ? last.liveWorkItems.map((it) => it.activity) : []
  return activities.flatMap((activity) =>
    activity?.calendarChange || activity?.calendarProvider ? (activity.operationId ?? []) : [],
  )
}
