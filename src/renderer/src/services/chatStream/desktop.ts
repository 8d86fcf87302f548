import type { LoomwellBridge } from '@shared/bridge'

/** What a chat turn uses of the desktop program; `window.loomwell` has it all. */
export interface ChatDesktop {
  localBridge: Pick<LoomwellBridge['localBridge'], 'status'>
  app: Pick<LoomwellBridge['app'], 'notifyChatCompleted'>
}

/** The local folder that a conversation's agent may work in, if one is connected. */
export async function localConnectionForTurn(
  desktop: ChatDesktop | undefined,
  conversationId: string | null,
): Promise<string | null> {
  if (!desktop || !conversationId) return null
  try {
    const connection = await desktop.localBridge.status(conversationId)
    return connection?.active ? connection.id : null
  } catch {
    return null // Only the main window may ask; elsewhere a turn has no folder.
  }
}
