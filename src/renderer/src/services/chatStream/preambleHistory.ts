import { latest } from '@shared/async/latest'
import { withTimeLimit } from '@shared/async/timeLimit'
import { isRecord, type JsonRecord } from '@shared/json/records'
import type { Session } from '@shared/session'
import type { Clock } from '@shared/time/clock'
import type { StoredTurnPresentation } from '../loomwell/chatConversation'
import type { ChatStreamEventMeta } from './events'
import type { ChatStreamReads, TurnWorkHistoryPage } from './reads'

const LOAD_MS = 10_000
const PAGE_SIZE = 100

export interface PreambleHistoryOptions {
  session: Session
  /** Ends every load: with the turn, the session at the latest. */
  signal: AbortSignal
  clock: Clock
  reads: ChatStreamReads
  /** Whether the turn that the event belongs to is still the one that runs. */
  isCurrent(meta: ChatStreamEventMeta): boolean
  deliver(items: JsonRecord[], meta: ChatStreamEventMeta): void
}

/**
 * After an attempt reset: loads the texts before the answer that the deployment has confirmed.
 * It delivers the whole list or nothing, and only for the latest reset.
 */
export function createPreambleHistoryLoader(options: PreambleHistoryOptions) {
  const { signal: ended, clock, isCurrent, deliver } = options
  const attempt = latest()
  return async (meta: ChatStreamEventMeta): Promise<void> => {
    const load = attempt(ended)
    const current = () => !load.aborted && isCurrent(meta)
    try {
      const items = await withTimeLimit(
        clock,
        LOAD_MS,
        (signal) => loadPreambles(options, meta, signal, current),
        load,
      )
      if (items && current()) deliver(items, meta)
    } catch {
      // The streamed texts stay as they are: the final conversation brings the rest.
    }
  }
}

type Read = <T>(run: () => Promise<T>) => Promise<T | null>

/** Reads with the newest token: a read during which the token was renewed is made again. */
function renewingRead(session: Session, current: () => boolean): Read {
  return async (run) => {
    while (current()) {
      const token = session.accessToken()
      const outcome = await run().then(
        (value) => ({ value }),
        (error: unknown) => ({ error }),
      )
      if (!current()) return null
      if (session.accessToken() !== token) continue
      if ('error' in outcome) throw outcome.error
      return outcome.value
    }
    return null
  }
}

async function loadPreambles(
  { session, reads }: PreambleHistoryOptions,
  { conversationId, turnId }: ChatStreamEventMeta,
  signal: AbortSignal,
  current: () => boolean,
): Promise<JsonRecord[] | null> {
  if (!conversationId || !turnId) return null
  const read = renewingRead(session, current)
  const conversation = await read(() => reads.conversation(conversationId, signal))
  if (conversation?.id !== conversationId) return null
  const presentation = conversation.turn_presentations?.find(
    (entry) => entry.chat_turn_id === turnId,
  )
  if (presentation?.conversation_id !== conversationId || !presentation.generation_id) return null

  const { presentation_id: presentationId } = presentation
  const items: JsonRecord[] = []
  const seen = new Set<string>()
  let cursor: string | null = null
  do {
    const from: string | null = cursor
    const page: TurnWorkHistoryPage | null = await read(() =>
      reads.turnWork(conversationId, presentationId, { cursor: from, limit: PAGE_SIZE }, signal),
    )
    if (page?.presentation_id !== presentationId) return null
    items.push(...page.items.filter(isRecord).filter(isPreambleOf(presentation, page.high_water)))
    cursor = page.has_more ? page.next_cursor : null
    if (page.has_more && (!cursor || seen.has(cursor))) return null
    if (cursor) seen.add(cursor)
  } while (cursor)
  return items
}

const isPreambleOf =
  (presentation: StoredTurnPresentation, highWater: number) =>
  (item: JsonRecord): boolean =>
    item.presentation_id === presentation.presentation_id &&
    item.conversation_id === presentation.conversation_id &&
    item.generation_id === presentation.generation_id &&
    item.kind === 'assistant_text' &&
    item.display_state === 'preamble' &&
    typeof item.work_sequence === 'number' &&
    item.work_sequence <= highWater
