import { wholeNumber } from '@shared/json/checks'
import { isRecord, type JsonRecord, recordOf, textOf } from '@shared/json/records'
import { tell } from './tell'

interface ConversationChatEvent {
  type: string
  payload: JsonRecord
}

export interface ChatEventListener {
  /** Everything from now on will be heard; what happened before has to be read. */
  onOpen?(): void
  onEvent?(event: ConversationChatEvent): void
  /** Events were lost for good; the conversation has to be read anew. */
  onSyncRequired?(): void
  onError?(message: string): void
}

/** The `chat` channel of a room: what happens to the conversation beside its turns. */
export interface RoomChat {
  readonly listeners: Set<ChatEventListener>
  /** The last event heard, for a subscription. */
  cursors(): JsonRecord
  onAck(frame: JsonRecord): void
  onEvent(frame: JsonRecord): void
}

const isCursor = wholeNumber()

export function createRoomChat(): RoomChat {
  const listeners = new Set<ChatEventListener>()
  let cursor: number | null = null

  function raiseCursor(seen: unknown) {
    if (isCursor(seen)) cursor = Math.max(cursor ?? 0, seen)
  }

  return {
    listeners,
    cursors: () => (cursor === null ? {} : { chat: cursor }),
    onAck({ cursors }) {
      // Later on it names the newest event, and those before it are still to come.
      if (cursor === null && isRecord(cursors)) raiseCursor(cursors.chat)
      tell(listeners, (listener) => listener.onOpen?.())
    },
    onEvent(frame) {
      raiseCursor(frame.cursor)
      const event = {
        type: textOf(frame.type) ?? '',
        payload: recordOf(frame.payload),
      }
      tell(listeners, (listener) => listener.onEvent?.(event))
    },
  }
}
