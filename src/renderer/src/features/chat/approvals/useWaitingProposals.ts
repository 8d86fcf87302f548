import { useStore } from 'zustand'
import { useShallow } from 'zustand/react/shallow'
import type { ChangeProposal } from '@renderer/features/approvals'
import { activeThread } from '../threads/selectors'
import { useChatApprovals, useChats } from '../useChats'
import { askedProposalIds } from './approvalState'

interface WaitingProposals {
  /** They stand under the message in whose turn they came up. */
  inMessages: readonly ChangeProposal[]
  others: readonly ChangeProposal[]
}

/** What the person has to decide, by the place where it is shown. */
export function useWaitingProposals(): WaitingProposals {
  const { proposals } = useStore(useChatApprovals().store)
  const asked = useStore(
    useChats().store,
    useShallow((state) =>
      proposals.length > 0 ? askedProposalIds(activeThread(state).messages) : [],
    ),
  )
  return {
    inMessages: proposals.filter(({ id }) => asked.includes(id)),
    others: proposals.filter(({ id }) => !asked.includes(id)),
  }
}
