import type { MouseEvent } from 'react'
import { isRfc4122Uuid } from '@shared/ids/uuid'
import type { LoomwellBridge } from '@shared/bridge'
import { toast } from '@renderer/kit/toasts/toastStore'

export function openChatWindow(
  bridge: Pick<LoomwellBridge, 'chatWindow'>,
  conversationId: string,
): void {
  bridge.chatWindow.open(conversationId).catch(() => toast.error('Unable to open the Chat window.'))
}

/**
 * Opens a conversation in a window of its own when a click asks for one. Returns whether it did: if not,
 * the click keeps its usual meaning. Chats that the deployment does not know have no window.
 */
export function openChatWindowOnModifierClick(
  bridge: Pick<LoomwellBridge, 'chatWindow'> | undefined,
  event: Pick<MouseEvent, 'type' | 'ctrlKey' | 'metaKey' | 'preventDefault'>,
  conversationId: string,
): boolean {
  const isAsked = event.ctrlKey || (event.type !== 'contextmenu' && event.metaKey)
  if (!bridge || !isAsked || !isRfc4122Uuid(conversationId)) return false
  event.preventDefault()
  openChatWindow(bridge, conversationId)
  return true
}
