import { useEffect } from 'react'
import { useStore } from 'zustand'
import { ErrorBanner } from '@renderer/kit/controls/ErrorBanner'
import { useMessageScope } from './messageScope'

/** Says that the conversation on screen could not be forked, until its person leaves it. */
export function ForkFailure({ conversationId }: { conversationId: string | null }) {
  const { actions } = useMessageScope()
  const hasFailed = useStore(
    actions.store,
    ({ failedForkOf }) => failedForkOf !== null && failedForkOf === conversationId,
  )
  useEffect(() => actions.leaveConversation, [actions])
  return hasFailed && <ErrorBanner message="Could not fork this chat. Please try again." />
}
