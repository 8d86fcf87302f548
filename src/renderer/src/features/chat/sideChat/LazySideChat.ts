import { lazyPage } from '@renderer/services/workspace/lazyPage'

/** The chat about a document, for whoever shows that document. */
export const SideChat = lazyPage(async () => (await import('./SideChat')).SideChat)
