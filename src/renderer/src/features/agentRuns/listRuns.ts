/*
 * Reads runs through the client: one request when a conversation is given, otherwise a loop that
 * follows next_cursor and gathers the pages in the order they arrive.
 */
import type { BackgroundRunClient } from '@renderer/services/loomwell/agentRuns/backgroundRunClient'
import type { AgentRun } from '@renderer/services/loomwell/agentRuns/runRecords'

const MAX_PAGES = 100

/** The runs of a chat, or those of a person, page after page. */
export async function listRuns(
  client: BackgroundRunClient,
  conversationId: string | undefined,
  signal: AbortSignal,
): Promise<readonly AgentRun[]> {
  if (conversationId) return client.listConversationBackgroundRuns(conversationId)
  const runs: AgentRun[] = []
  let cursor: string | undefined
  for (let page = 0; page < MAX_PAGES; page += 1) {
    const { items, next_cursor } = await client.listBackgroundRuns({ cursor })
    // An abort during the request throws here, and the pages gathered so far are dropped.
    signal.throwIfAborted()
    runs.push(...items)
    // A repeated cursor or a page without items also ends the loop, since asking again would bring
    // no progress.
    if (!next_cursor || next_cursor === cursor || items.length === 0) break
    cursor = next_cursor
  }
  return runs
}
