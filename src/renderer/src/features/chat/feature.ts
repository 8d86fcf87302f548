export const loadChat = async () => (await import('./page/Chat')).Chat
