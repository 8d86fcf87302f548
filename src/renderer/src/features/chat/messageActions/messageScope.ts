import type { ComponentProps } from 'react'
import type { AgentMessage } from '@renderer/features/transcript'
import { providedValue } from '@renderer/kit/lib/providedValue'
import type { DocumentActions } from './createDocumentActions'
import type { MessageActions } from './createMessageActions'

export interface MessageScope {
  actions: MessageActions
  documents: DocumentActions
  workflows: NonNullable<ComponentProps<typeof AgentMessage>['workflowActions']>
  /** Shows another conversation in the place of this one. */
  openConversation(id: string): void
  /** Beside a document, messages show only what belongs to the answer itself. */
  isSideChat?: true
}

/** What can be done with the messages around a component, in whichever chat they are. */
export const [MessageScopeProvider, useMessageScope] =
  providedValue<MessageScope>('the actions of messages')
