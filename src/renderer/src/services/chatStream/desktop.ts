import { untilAborted } from '@shared/async/untilAborted'
import type { LoomwellBridge } from '@shared/bridge'
import type { Session } from '@shared/session'
import type { TerminalTurn } from './hydration'

/** What a chat turn uses of the desktop program; `window.loomwell` has it all. */
export interface ChatDesktop {
  localBridge: Pick<LoomwellBridge['localBridge'], 'status'>
  app: Pick<LoomwellBridge['app'], 'notifyChatCompleted'>
}

/** The local folder that a conversation's agent may work in, if one is connected. */
export async function localConnectionForTurn(
  desktop: ChatDesktop | undefined,
  conversationId: string | null,
  signal: AbortSignal | undefined,
): Promise<string | null> {
  if (!desktop || !conversationId) return null
  try {
    const connection = await untilAborted(desktop.localBridge.status(conversationId), signal)
    return connection?.active ? connection.id : null
  } catch {
    return null // Only the main window may ask; elsewhere a turn has no folder.
  }
}

export function notifyOfAnswer(
  { session, desktop }: { session: Session; desktop?: ChatDesktop },
  { conversationId, assistantMessageId }: TerminalTurn,
  conversationTitle?: string,
): void {
  if (!desktop || !assistantMessageId) return
  const accessToken = session.accessToken()
  desktop.app
    .notifyChatCompleted({ conversationId, assistantMessageId, conversationTitle, accessToken })
    .catch(() => undefined) // A notice that is not shown is no failure of the turn.
}
