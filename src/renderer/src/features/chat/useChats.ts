import { providedValue } from '@renderer/kit/lib/providedValue'
import type { ChatThreadController } from './threads/chatSessionTypes'

/** The chats of the window: their threads, and the list of conversations. */
export const [ChatsProvider, useChats] = providedValue<ChatThreadController>('the chats')
