import { nextFrame } from '@renderer/kit/lib/nextFrame'
import type { Drafts } from '@renderer/services/drafts/createDrafts'
import { onePerConnection } from '@renderer/services/session/onePerConnection'
import { createScopedChats } from './createScopedChats'

/** The same for every view of this window, so that a chat goes on while its document is out of sight. */
export const scopedChatsOf = onePerConnection((connection, drafts: Drafts) =>
  createScopedChats(connection, { nextFrame, drafts }),
)
