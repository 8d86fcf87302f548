import { providedValue } from '@renderer/kit/lib/providedValue'
import type { DocumentActions } from './createDocumentActions'
import type { MessageActions } from './createMessageActions'

export interface MessageScope {
  actions: MessageActions
  documents: DocumentActions
}

/** What can be done with the messages around a component, in whichever chat they are. */
export const [MessageScopeProvider, useMessageScope] =
  providedValue<MessageScope>('the actions of messages')
