import { type PropsWithChildren, useEffect, useMemo, useRef } from 'react'
import { useStore } from 'zustand'
import { useShallow } from 'zustand/react/shallow'
import { recoverFocus } from '@renderer/kit/controls/recoverFocus'
import { useStarted } from '@renderer/kit/lib/useStarted'
import { lazyPage } from '@renderer/services/workspace/lazyPage'
import { useConnection } from '@renderer/services/session/connection'
import { composerField } from '../composer/composerField'
import { ChatApprovalsProvider, useChatApprovals } from '../useChats'
import type { ApprovedChats } from './approvedChats'
import { createChatApprovals } from './createChatApprovals'

/** Lets what stands in it show and change what the agents of a chat may do. */
export function ChatApprovalsScope({ chat, children }: PropsWithChildren<{ chat: ApprovedChats }>) {
  const connection = useConnection()
  const approvals = useMemo(
    () => createChatApprovals({ connection: () => connection, chat }),
    [connection, chat],
  )
  useStarted(approvals)
  return <ChatApprovalsProvider value={approvals}>{children}</ChatApprovalsProvider>
}

/** An agent asks seldom enough that its cards need not be there at first. */
const ApprovalDock = lazyPage(async () => (await import('./ApprovalDock')).ApprovalDock)
const ProposalCards = lazyPage(async () => (await import('./ProposalCards')).ProposalCards)

interface PendingApprovalsProps {
  /** People go on there once everything is decided. */
  findField?: () => HTMLElement | null
}

/** The cards of everything that agents wait for; nothing while they don't. */
export function PendingApprovals({ findField = composerField }: PendingApprovalsProps) {
  const { store } = useChatApprovals()
  const count = useStore(store, ({ proposals, approvals }) => proposals.length + approvals.length)
  const countBefore = useRef(count)
  useEffect(() => {
    const isFewer = count < countBefore.current
    countBefore.current = count
    // A decided card takes the focus with it.
    if (isFewer) recoverFocus(findField())
  }, [count, findField])
  return count > 0 && <ApprovalDock />
}

/** Those of them that came up in the turn of one message. */
export function MessageApprovals({ ids }: { ids: readonly string[] }) {
  const { store } = useChatApprovals()
  const proposals = useStore(
    store,
    useShallow((state) => state.proposals.filter(({ id }) => ids.includes(id))),
  )
  return proposals.length > 0 && <ProposalCards proposals={proposals} />
}
