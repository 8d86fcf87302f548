import type { HostWindow, HostWindows } from '@loomwell/desktop-host'
import type { DraftChange } from '@shared/bridge'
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

  /** What each page has sent, and nobody has taken yet. */
  const untaken = new WeakMap<HostWindow, Map<string, DraftChange>>()

  function announce(change: DraftChange, writer: HostWindow | null) {
    for (const window of windows.all())
      if (window !== writer) sendToWindow(window, 'drafts:changed', change)
  }

  /** Also a page that is closed or loaded anew in the middle of an answer leaves no word behind. */
  function followSent(window: HostWindow, change: DraftChange) {
    const { instanceId, userId, chat } = change
    const sent = untaken.get(window) ?? new Map<string, DraftChange>()
    sent.set(JSON.stringify([instanceId, userId, chat]), change)
    if (untaken.has(window)) return
    untaken.set(window, sent)
    const takeBack = () => {
      for (const each of sent.values())
        if (each.text && isSignedIn(each.instanceId)) announce(drafts.takeBack(each), window)
      sent.clear()
    }
    window.onLoadStarted(takeBack)
    window.onClosed(takeBack)
  }

  return {
    'drafts:read': (_, owner) => (isDraftOwner(owner) ? drafts.read(owner) : {}),
    'drafts:write'({ window }, change) {
      if (!isDraftChange(change)) throw new Error('This is no draft.')
      if (!isSignedIn(change.instanceId)) return
      drafts.write(change)
      if (!change.isSent) announce(change, window)
      else if (window) followSent(window, change)
    },
  }
}
