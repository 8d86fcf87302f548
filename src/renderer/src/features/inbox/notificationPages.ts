/*
 * Reads notifications page by page and turns raw answers into parsed items plus a cursor for what
 * follows. The unread reader feeds each cursor into the next query and collects the pages into a
 * single list.
 */
import { type JsonRecord, recordOf, textOf } from '@shared/json/records'
import { readUntilAnswered } from '@renderer/services/reading/readUntilAnswered'
import type { WorkflowProtocol } from '@renderer/services/loomwell/workflows/workspaceApi'
import type { Connection } from '@renderer/services/session/connection'
import { type InboxNotification, parseNotification } from './notification'

interface NotificationPage {
  items: readonly InboxNotification[]
  /** Where older ones begin; null when there are none. */
  cursor: string | null
}

type PageSource = Pick<Connection, 'transport' | 'clock'>

export async function readNotificationPage(
  { transport }: PageSource,
  protocol: WorkflowProtocol,
  query: JsonRecord,
  signal: AbortSignal,
): Promise<NotificationPage> {
  // Spreading false adds no key, so the protocol is sent only when it is 3.
  const args = { ...query, ...(protocol === 3 && { protocol }) }
  const answer = await transport.runCommand('notifications.list', args, signal)
  const { items, next_cursor } = recordOf(answer)
  const list: readonly unknown[] = Array.isArray(items) ? items : []
  // A rejected item becomes an empty array, which flatMap drops, so one malformed entry does not
  // cost the rest of the page.
  return {
    items: list.flatMap((item) => parseNotification(item) ?? []),
    cursor: textOf(next_cursor) || null,
  }
}

/** Everything that is unread, on however many pages. Waits for a deployment that is away. */
export async function readUnreadNotifications(
  source: PageSource,
  protocol: WorkflowProtocol,
  signal: AbortSignal,
): Promise<readonly InboxNotification[]> {
  const items: InboxNotification[] = []
  // Cursors already asked for, null being the first page. An answer that repeats one ends the loop
  // instead of running it forever.
  const known = new Set<string | null>()
  let cursor: string | null = null
  do {
    known.add(cursor)
    const query: JsonRecord = { status: 'unread', ...(cursor && { cursor }) }
    const page: NotificationPage = await readUntilAnswered(
      () => readNotificationPage(source, protocol, query, signal),
      signal,
      source.clock,
    )
    items.push(...page.items)
    cursor = page.cursor
  } while (cursor && !known.has(cursor))
  return items
}
