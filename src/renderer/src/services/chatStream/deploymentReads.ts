/*
 * Fetches a conversation, or one page of a presentation's work, as JSON and passes it through a
 * shape check before handing it on. An answer of the wrong shape fails with REFUSAL, so callers
 * don't mistake an error record for data.
 */
import {
  anything,
  filledText,
  flag,
  having,
  listOf,
  nullable,
  wholeNumber,
} from '@shared/json/checks'
import { encodeIdentifier, formQuery } from '@shared/loomwellProtocol'
import { admit } from '../loomwell/invalidAnswer'
import type { LoomwellTransport } from '../loomwell/transport'
import { isChatConversation } from './conversation'
import type { ChatStreamReads } from './reads'

const REFUSAL = 'The deployment sent another record than the one asked for.'

/**
 * Checks the frame of a page only; its items are admitted whatever they hold.
 */
const isWorkPage = having({
  presentation_id: filledText,
  items: listOf(anything),
  high_water: wholeNumber(),
  has_more: flag,
  next_cursor: nullable(filledText),
})

/** Reads straight from the deployment, on the desktop too: a turn must not wait for the main process. */
export function createChatStreamReads({
  fetchLoomwellJson,
}: Pick<LoomwellTransport, 'fetchLoomwellJson'>): ChatStreamReads {
  // Ids are encoded because they become segments of the path.
  const pathOf = (conversationId: string) =>
    `/chat-conversations/${encodeIdentifier(conversationId)}`
  return {
    conversation: async (conversationId, signal) =>
      admit(
        await fetchLoomwellJson(pathOf(conversationId), { signal }),
        isChatConversation,
        REFUSAL,
      ),
    async turnWork(conversationId, presentationId, { cursor, limit }, signal) {
      // An empty cursor is turned into undefined, so it is not passed on as a position.
      const query = formQuery({ limit, cursor: cursor || undefined })
      const work = `${pathOf(conversationId)}/presentations/${encodeIdentifier(presentationId)}/work`
      return admit(await fetchLoomwellJson(work + query, { signal }), isWorkPage, REFUSAL)
    },
  }
}
