import { type PropsWithChildren, useEffect, useMemo, useRef } from 'react'
import { useStore } from 'zustand'
import { useShallow } from 'zustand/react/shallow'
import { lazyPage } from '@renderer/services/lazyPage'
import { useConnection } from '@renderer/services/session/connection'
import { focusComposer } from '../page/focusComposer'
import { ChatApprovalsProvider, useChatApprovals, useChats } from '../useChats'
import { createChatApprovals } from './createChatApprovals'

/** Lets what stands in it show and change what agents of the chat on screen may do. */
export function ChatApprovalsScope({ children }: PropsWithChildren) {
  const chat = useChats()
  const connection = useConnection()
  const approvals = useMemo(
    () => createChatApprovals({ connection: () => connection, chat }),
    [connection, chat],
  )
  useEffect(() => approvals.follow(), [approvals])
  return <ChatApprovalsProvider value={approvals}>{children}</ChatApprovalsProvider>
}

/** An agent asks seldom enough that its cards need not be there at first. */
const ApprovalDock = lazyPage(async () => (await import('./ApprovalDock')).ApprovalDock)
const ProposalCards = lazyPage(async () => (await import('./ProposalCards')).ProposalCards)

/** The cards of everything that agents wait for; nothing while they don't. */
export function PendingApprovals() {
  const { store } = useChatApprovals()
  const count = useStore(store, ({ proposals, approvals }) => proposals.length + approvals.length)
  const countBefore = useRef(count)
  useEffect(() => {
    const isFewer = count < countBefore.current
    countBefore.current = count
    // A decided card takes the focus with it; people go on in the field below.
    if (isFewer && document.activeElement === document.body) focusComposer()
  }, [count])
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
