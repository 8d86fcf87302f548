/*
 * Marks the conversations whose turns run where no stream of this window follows them closely
 * enough. The store picks these rows, the approval status of each is asked for over the
 * connection, and the answers are laid over what the list says. Asking goes on as long as one of
 * the turns does.
 */
import { useMemo } from 'react'
import { useStore } from 'zustand'
import { useShallow } from 'zustand/react/shallow'
import { turnWait } from '@renderer/features/transcript'
import { createChatClient } from '@renderer/services/loomwell/chats/chatClient'
import type { ConversationSummary } from '@renderer/services/loomwell/chats/conversationSummary'
import { isFinalFailure } from '@renderer/services/reading/readUntilAnswered'
import { type Connection, useConnection } from '@renderer/services/session/connection'
import { useResource } from '@renderer/services/reading/useResource'
import { waitingIn } from '../../approvals/approvalState'
import type { ChatThreadController, ChatThreadState } from '../../threads/chatSessionTypes'
import { conversationChatKey, type SidebarStatus } from '../../threads/chatThread'

const ASK_MS = 10_000
const NOTHING_DECIDED: ReadonlySet<string> = new Set()

type TurnMark = Extract<SidebarStatus, 'streaming' | 'waiting'>

/** The conversations with a turn that no stream of this window tells enough of. */
const withUnseenTurn = (state: ChatThreadState) =>
  state.chatConversations.filter(({ id, active_turn }) => {
    // A chat may be kept under another key than the one made from its id.
    const key = state.conversationIdToKey.get(id) ?? conversationChatKey(id)
    const thread = state.chatThreads.get(key)
    if (thread?.status !== 'streaming') return Boolean(active_turn)
    // They may wait for somebody, too.
    return turnWait(thread.messages) === 'agents'
  })

const listedMark = ({ active_turn }: ConversationSummary): TurnMark =>
  active_turn?.status === 'awaiting_approval' ? 'waiting' : 'streaming'

async function readMark(
  { transport }: Connection,
  { id }: ConversationSummary,
  signal: AbortSignal,
): Promise<TurnMark | null> {
  try {
    const status = await createChatClient(transport).getChatApproveStatus(id, signal)
    const { approvals, proposals } = waitingIn(status, id, NOTHING_DECIDED)
    // Waiting goes before streaming: one open approval or proposal is enough, even while the turn
    // is active.
    if (approvals.length + proposals.length > 0) return 'waiting'
    return status.active_turn ? 'streaming' : null
  } catch (failure) {
    // Counts as over, so that one conversation does not spoil the answers for all; other failures
    // reject the whole round.
    if (isFinalFailure(failure)) return null
    throw failure
  }
}

/** How the turns are that run elsewhere, by their conversations; null for one that is over. */
export function useUnseenTurns({
  store,
}: Pick<ChatThreadController, 'store'>): ReadonlyMap<string, TurnMark | null> {
  const connection = useConnection()
  // The filter makes a new array at every change of the store; the shallow comparison keeps the
  // former one while its summaries are the same.
  const rows = useStore(store, useShallow(withUnseenTurn))
  const { data } = useResource(
    connection && rows.length > 0
      ? (signal) =>
          Promise.all(
            rows.map(async (row) => [row.id, await readMark(connection, row, signal)] as const),
          )
      : null,
    {
      revision: rows.map(({ id, active_turn }) => `${id} ${active_turn?.turn_id}`).join(),
      pollMs: (marks) => (marks.some(([, mark]) => mark !== null) ? ASK_MS : null),
    },
  )
  return useMemo(() => {
    const asked = new Map(data)
    return new Map(
      rows.map((row) => {
        // Undefined means not answered yet, and the list's own mark serves. Null is an answer, a
        // turn that is over, and must not fall back to 'streaming'.
        const mark = asked.get(row.id)
        return [row.id, mark === undefined ? listedMark(row) : mark]
      }),
    )
  }, [rows, data])
}
