/*
 * Passes requests about local folders on to the folder service, after checking that they come from
 * the main window. Each handler makes that check before it touches the service, and because the
 * handlers are async a refusal reaches the caller as a rejected promise.
 */
import type { HostWindow } from '@loomwell/desktop-host'
import type { LocalFolders } from '../localFolders'
import type { BridgeHandlers, ChannelsOf, PageCaller } from './bridgeHandlers'

/** Only the main window connects folders, so that every consent is given in the same place. */
export function localFolderHandlers(
  folders: LocalFolders,
  getMainWindow: () => HostWindow | null,
): BridgeHandlers<ChannelsOf<'localBridge'>> {
  function requireMainWindow({ window }: PageCaller): HostWindow {
    // While there is no main window, getMainWindow gives null and every caller is refused.
    if (window === getMainWindow()) return window
    throw new Error('Only the main Chat window can manage local folder consent.')
  }

  return {
    async 'localBridge:listShortcuts'(caller) {
      requireMainWindow(caller)
      return folders.listShortcuts()
    },
    async 'localBridge:removeShortcut'(caller, shortcutId) {
      requireMainWindow(caller)
      await folders.removeShortcut(shortcutId)
    },
    async 'localBridge:connectPrepared'(caller, request) {
      // The argument is evaluated first, so the check throws before connectPrepared is called; the
      // window it returns is passed along with the request.
      return folders.connectPrepared(request, requireMainWindow(caller))
    },
    async 'localBridge:status'(caller, conversationId) {
      requireMainWindow(caller)
      return folders.statusForRenderer(conversationId)
    },
    async 'localBridge:disconnect'(caller, conversationId) {
      requireMainWindow(caller)
      await folders.disconnect(conversationId)
    },
  }
}
