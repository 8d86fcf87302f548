import type { HostWindow, HostWindows } from '@loomwell/desktop-host'
import type { DraftChange } from '@shared/bridge'
import { isDraftChange, isDraftOwner, type KeptDrafts } from '@shared/drafts/createKeptDrafts'
import type { Instances } from '../instances'
import { sendToWindow } from '../windows/messages'
import type { BridgeHandlers, ChannelsOf } from './bridgeHandlers'

/** Drafts belong to a chat, not to a window: what somebody writes in one of them stands in all. */
export function draftHandlers(
  drafts: KeptDrafts,
  { sessions }: { sessions: Pick<Instances['sessions'], 'publicRoster'> },
  windows: HostWindows,
): BridgeHandlers<ChannelsOf<'drafts'>> {
  /** A window may still write while its person logs out. Nothing of that stays. */
  const isSignedIn = (instanceId: string) =>
    sessions.publicRoster().instances.some(({ id, signedIn }) => id === instanceId && signedIn)

  const followed = new WeakSet<HostWindow>()

  function announce(change: DraftChange, writer: HostWindow | null) {
    for (const window of windows.all())
      if (window !== writer || change.id) sendToWindow(window, 'drafts:changed', change)
  }

  /** Also a page that is closed or loaded anew in the middle of an answer leaves no word behind. */
  function followPage(window: HostWindow) {
    if (followed.has(window)) return
    followed.add(window)
    const takeBack = () => {
      for (const change of drafts.takeBack(window)) announce(change, window)
    }
    window.onLoadStarted(takeBack)
    window.onClosed(takeBack)
  }

  return {
    'drafts:read': (_, owner) => (isDraftOwner(owner) ? drafts.read(owner) : {}),
    'drafts:write'({ window }, change) {
      if (!isDraftChange(change)) throw new Error('This is no draft.')
      if (!isSignedIn(change.instanceId)) return
      const text = drafts.write(change, window ?? undefined)
      if (!change.isSent) announce({ ...change, before: undefined, text }, window)
      else if (window) followPage(window)
    },
  }
}
