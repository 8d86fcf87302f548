/*
 * Plays the calendar page of a window in tests. It keeps one set of messages at a time, made from
 * the connection of the moment, and ends the former before it starts the next.
 */
import {
  type CalendarMessages,
  createCalendarMessages,
} from '@renderer/features/calendar/conversation/createCalendarMessages'
import type { StoredValues } from '@renderer/kit/lib/storedValues'
import type { Connection } from '@renderer/services/session/connection'
import type { ChatThreadController } from '../threads/chatSessionTypes'

/** The calendar as far as people talk to it. */
export function createCalendarPage(
  chat: ChatThreadController,
  connection: () => Connection | null,
  values: StoredValues,
) {
  let messages: CalendarMessages | null = null
  let chosenId: string | undefined
  let leave = () => {}

  function close() {
    leave()
    leave = () => {}
    messages = null
  }
  function open(conversationId?: string) {
    const current = connection()
    // Comes before the check, so that without a connection nothing of the former messages runs on.
    close()
    if (!current) return
    chosenId = conversationId
    const { clock, session } = current
    messages = createCalendarMessages({ clock, session, chat, values, conversationId })
    // When start calls back, the page opens anew without a conversation, and chosenId is cleared.
    leave = messages.start(() => open())
  }
  return {
    open,
    close,
    messages: () => messages,
    /** The address names another conversation, or none any more. */
    goTo(conversationId?: string) {
      if (!messages || conversationId !== chosenId) open(conversationId)
    },
  }
}
