import { type PropsWithChildren, useEffect, useMemo } from 'react'
import { useStore } from 'zustand'
import { lazyPage } from '@renderer/services/lazyPage'
import { useConnection } from '@renderer/services/session/connection'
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

/** The cards of everything that agents wait for; nothing while they don't. */
export function PendingApprovals() {
  const { store } = useChatApprovals()
  const isAsked = useStore(
    store,
    ({ proposals, approvals }) => proposals.length + approvals.length > 0,
  )
  return isAsked && <ApprovalDock />
}
