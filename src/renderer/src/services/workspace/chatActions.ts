import { providedValue } from '@renderer/kit/lib/providedValue'
import type { NavigateOptions } from '@renderer/kit/router/pageHistory'

/** Text that a message brings along as a chip. */
interface AttachedPrompt {
  title: string
  content: string
  icon?: 'workflow'
}

/** What any page may ask of the chats. */
export interface ChatActions {
  /** A window with a single chat opens no other. */
  openConversation(id: string, options?: NavigateOptions): void
  /** Starts a chat with this text in its composer, and the prompt as a chip. */
  prefillNewChat(message: string, prompt?: AttachedPrompt): void
}

export const [ChatActionsProvider, useChatActions] = providedValue<ChatActions>('the chats')
