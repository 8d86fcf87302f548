/*
 * Answers what windows ask about themselves and opens document and chat windows. The window always
 * comes from the caller and not from the arguments, so a page can resize or close just its own
 * window. Roles decide who may open a document window, while a chat window needs the main window
 * itself. Sizes are checked and rounded before they reach the window.
 */
import type { HostWindow } from '@loomwell/desktop-host'
import type { WindowSize } from '@shared/bridge'
import { having, positiveNumber } from '@shared/json/checks'
import { isAuxiliaryWindowRole, type WindowRoles } from '../windows/roles'
import type { BridgeHandlers, ChannelsOf, PageCaller } from './bridgeHandlers'

export interface WindowHandlersDeps {
  roles: WindowRoles
  getMainWindow(): HostWindow | null
  openDocumentWindow(path: string): Promise<void>
  openChatWindow(conversationId: unknown): void
}

type WindowChannels =
  | ChannelsOf<'window'>
  | ChannelsOf<'document-window'>
  | ChannelsOf<'chat-window'>

/** What a window asks about itself, and the windows that the main window opens. */
export function windowHandlers({
  roles,
  getMainWindow,
  openDocumentWindow,
  openChatWindow,
}: WindowHandlersDeps): BridgeHandlers<WindowChannels> {
  // Serves both as a guard for the handlers below and, unchanged, as the answer to
  // "window:is-document-window".
  const isAuxiliary = ({ window }: PageCaller) => isAuxiliaryWindowRole(roles.getWindowRole(window))

  return {
    'document-window:get-bootstrap': ({ window }) => roles.getWindowBootstrap(window),
    'document-window:close-self'(caller) {
      // A request from any other window is ignored without an error, so the main window cannot be
      // closed this way.
      if (isAuxiliary(caller)) caller.window.close()
    },
    async 'document-window:open'(caller, path) {
      if (isAuxiliary(caller)) {
        throw new Error('Auxiliary windows cannot open another document window.')
      }
      // The path comes from a page as an unknown value; only its type is checked here, and
      // openDocumentWindow receives it as it is.
      if (typeof path !== 'string') throw new Error('Document windows are unavailable.')
      await openDocumentWindow(path)
    },
    'chat-window:open'({ window, isTopFrame }, conversationId) {
      // A frame embedded in the main window shares its window, so comparing windows alone would
      // let it through.
      if (!isTopFrame || window !== getMainWindow()) {
        throw new Error('Only the main window can open a Chat window.')
      }
      openChatWindow(conversationId)
    },
    'window:is-document-window': isAuxiliary,
    'window:setMinSize': ({ window }, size) => window.setMinSize(parseSize(size)),
    'window:setSize': ({ window }, size) => window.setSize(parseSize(size)),
    'window:getInnerSize': ({ window }) => window.size(),
  }
}

const isSize = having({ width: positiveNumber, height: positiveNumber })

/**
 * Missing, non-numeric or non-positive sides are refused before rounding; a size of 799.6 by 600.2
 * becomes 800 by 600.
 */
function parseSize(value: unknown): WindowSize {
  if (!isSize(value)) throw new Error('A window needs a width and a height.')
  return { width: Math.round(value.width), height: Math.round(value.height) }
}
