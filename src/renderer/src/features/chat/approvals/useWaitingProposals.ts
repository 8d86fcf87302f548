import { useStore } from 'zustand'
import type { ChangeProposal } from '@renderer/features/approvals'
import { useChatApprovals } from '../useChats'

interface WaitingProposals {
  /** They stand under the message in whose turn they came up. */
  inMessages: readonly ChangeProposal[]
  others: readonly ChangeProposal[]
}

/** What the person has to decide, by the place where it is shown. */
export function useWaitingProposals(): WaitingProposals {
  const { askedIds, proposals } = useStore(useChatApprovals().store)
  return {
    inMessages: proposals.filter(({ id }) => askedIds.includes(id)),
    others: proposals.filter(({ id }) => !askedIds.includes(id)),
  }
}
