/*
 * Builds the two callbacks that lead to a workflow's page, either plainly or in its source view.
 * Both go through one function that puts the view and the active conversation into the query.
 */
import { useMemo } from 'react'
import { useNavigate } from 'react-router'
import { activeConversationId } from '../threads/selectors'
import { useChats } from '../useChats'
import type { MessageScope } from '../messageActions/messageScope'

/** How a turn's workflows are opened from the chat on screen, which the workflow's page can lead back to. */
export function useWorkflowActions(): MessageScope['workflows'] {
  const chat = useChats()
  const navigate = useNavigate()
  return useMemo(() => {
    function open(workflowId: string, isSource: boolean) {
      const query = new URLSearchParams()
      // Read at the click, so the link back names the conversation active then, though the
      // callbacks stay the same.
      const conversationId = activeConversationId(chat.store.getState())
      if (isSource) query.set('view', 'source')
      if (conversationId) query.set('chat', conversationId)
      const search = query.size > 0 ? `?${query}` : ''
      void navigate(`/workflows/${encodeURIComponent(workflowId)}${search}`)
    }
    return {
      onOpenWorkflow: (workflowId) => open(workflowId, false),
      onInspectSource: ({ workflow_id }) => open(workflow_id, true),
    }
  }, [chat, navigate])
}
