import type { HostWindow } from '@loomwell/desktop-host'
import { isUuid } from '@shared/ids/uuid'
import type { Instances } from '../instances'
import type { CreateWindow } from './createWindow'
import { focusWindow } from './messages'

const CHAT_WINDOW_SIZE = { width: 680, height: 640 }

export interface ChatWindowDeps extends Pick<Instances, 'roster' | 'sessions'> {
  createWindow: CreateWindow
  loadApp(window: HostWindow): void
}

/** Opens a conversation in a window of its own, or brings the one that shows it to the front. */
export function createChatWindowOpener({
  roster,
  sessions,
  createWindow,
  loadApp,
}: ChatWindowDeps) {
  const open = new Map<string, HostWindow>()

  return (conversationId: unknown): void => {
    if (!isUuid(conversationId)) throw new Error('Invalid Chat conversation.')
    const instanceId = roster.active()?.id
    const userId = sessions.getSessionUser(roster.activeId)?.id
    if (!instanceId || !userId) throw new Error('Sign in to open a Chat window.')

    const key = JSON.stringify([instanceId, userId, conversationId])
    const shown = open.get(key)
    if (shown && !shown.isDestroyed) return focusWindow(shown)

    const bootstrap = { role: 'chat', instanceId, userId, conversationId } as const
    const window = createWindow(bootstrap, CHAT_WINDOW_SIZE)
    open.set(key, window)
    window.onClosed(() => {
      if (open.get(key) === window) open.delete(key)
    })
    loadApp(window)
  }
}
