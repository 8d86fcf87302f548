import type { HostWindows } from '@loomwell/desktop-host'
import { isDraftChange, isDraftOwner, type Drafts } from '../drafts'
import type { Instances } from '../instances'
import { sendToWindow } from '../windows/messages'
import type { BridgeHandlers, ChannelsOf } from './bridgeHandlers'

/** Drafts belong to a chat, not to a window: what somebody writes in one of them stands in all. */
export function draftHandlers(
  drafts: Drafts,
  { sessions }: Pick<Instances, 'sessions'>,
  windows: HostWindows,
): BridgeHandlers<ChannelsOf<'drafts'>> {
  /** A window may still write while its person logs out. Nothing of that stays. */
  const isSignedIn = (instanceId: string) =>
    sessions.publicRoster().instances.some(({ id, signedIn }) => id === instanceId && signedIn)

  return {
    'drafts:read': (_, owner) => (isDraftOwner(owner) ? drafts.read(owner) : {}),
    'drafts:write'({ window }, change) {
      if (!isDraftChange(change)) throw new Error('This is no draft.')
      if (!isSignedIn(change.instanceId)) return
      drafts.write(change)
      if (change.isSent) return
      for (const other of windows.all())
        if (other !== window) sendToWindow(other, 'drafts:changed', change)
    },
  }
}
