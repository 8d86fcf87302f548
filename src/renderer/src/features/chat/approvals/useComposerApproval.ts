/*
 * Joins the mode of the active thread with the state of the chat's approvals into what the approve
 * mode picker needs.
 */
import { useStore } from 'zustand'
import type { ComposerApproval } from '../composer/composerTypes'
import { activeThread } from '../threads/selectors'
import { useChatApprovals, useChats } from '../useChats'
import { canAutoReview } from './approvalState'

/** Who approves what the agent on screen does, as the composer lets people choose it. */
export function useComposerApproval(): ComposerApproval {
  const chat = useChats()
  const approvals = useChatApprovals()
  const mode = useStore(chat.store, (state) => activeThread(state).approveMode)
  const isNew = useStore(chat.store, (state) => activeThread(state).conversationId === null)
  const { autoReview, snapshot, isChangingMode } = useStore(approvals.store)
  // A chat without a conversation has no snapshot to wait for, so it is neither waiting for one
  // nor disabled by one. An empty reason also falls back to the general sentence.
  return {
    mode,
    autoApproveUnavailable: canAutoReview(autoReview)
      ? null
      : autoReview?.reason || 'Auto approve requires a configured reviewer.',
    disabled:
      !isNew &&
      snapshot?.switching_available === false &&
      'Your deployment doesn’t let you change this now.',
    waiting: isChangingMode || (!isNew && !snapshot),
    onChange: approvals.changeMode,
  }
}
