import { lazyPage } from '@renderer/services/workspace/lazyPage'

/** The chat on screen as a part of another page: without greeting, and with that page's own field if it has one. */
export const EmbeddedChat = lazyPage(async () => (await import('./Chat')).Chat)
