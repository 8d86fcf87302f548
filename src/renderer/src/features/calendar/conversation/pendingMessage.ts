import type { Session } from '@shared/session'
import { filledText, having, nullable, oneOf, safeInteger, text } from '@shared/json/checks'
import type { CalendarInput } from '@renderer/features/chat'
import type { StoredValues } from '@renderer/kit/lib/storedValues'

const PENDING_KEY = 'loomwell.chat.pending-calendar:'

/** What somebody has told the calendar, until the deployment has confirmed it. */
export interface PendingMessage extends CalendarInput {
  /** Absent for one that an older version has left. */
  sentAt?: number
}

const hasMessage = having(
  {
    prompt: filledText,
    key: filledText,
    inputKind: oneOf(['text', 'voice']),
    intent: oneOf(['automatic', 'explicit_resume']),
    conversationId: nullable(text),
  },
  { sentAt: safeInteger() },
)
const isApproveMode = oneOf(['manual', 'auto_review', 'always'])

/** Keeps one message for each person and deployment, so that it outlasts a restart. */
export function pendingMessageOf({ instanceId, apiBase, userId }: Session, values: StoredValues) {
  const storageKey = PENDING_KEY + JSON.stringify([instanceId ?? apiBase, userId])
  return {
    /** Fails once when what is there cannot be read; then that lies aside and blocks nothing. */
    read(): PendingMessage | null {
      const stored = values.readText(storageKey)
      if (!stored) return null
      const message = values.readJson(storageKey)
      if (!hasMessage(message)) {
        values.writeText(`${storageKey}:unreadable`, stored)
        values.remove(storageKey)
        throw new Error(
          'A pending Calendar message could not be restored. Keep this browser data and contact support before sending it again.',
        )
      }
      const { approveMode, ...rest } = { approveMode: undefined, ...message }
      return isApproveMode(approveMode) ? { ...rest, approveMode } : rest
    },
    write: (message: PendingMessage) => values.writeJson(storageKey, message),
    /** Another message may have taken its place meanwhile. */
    remove({ key }: PendingMessage) {
      const stored = values.readJson(storageKey)
      if (hasMessage(stored) && stored.key === key) values.remove(storageKey)
    },
  }
}
