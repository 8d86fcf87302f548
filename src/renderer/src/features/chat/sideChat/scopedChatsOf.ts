import { nextFrame } from '@renderer/kit/lib/nextFrame'
import type { Connection } from '@renderer/services/session/connection'
import type { Drafts } from '@renderer/services/drafts/createDrafts'
import { createScopedChats, type ScopedChats } from './createScopedChats'

const byConnection = new WeakMap<Connection, ScopedChats>()

/** The same for every view of this window, so that a chat goes on while its document is out of sight. */
export function scopedChatsOf(connection: Connection, drafts: Drafts): ScopedChats {
  const chats = byConnection.get(connection) ?? createScopedChats(connection, { nextFrame, drafts })
  byConnection.set(connection, chats)
  return chats
}
