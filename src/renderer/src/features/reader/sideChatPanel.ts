/*
 * Keeps two things about the side chat in local storage: its width, separately for the reader and
 * for applications, and whether it is open, separately for each document path.
 */
import { useState } from 'react'
import type { PanelWidth } from '@renderer/kit/controls/useResizablePanel'
import { localValues } from '@renderer/kit/lib/storedValues'

const MIN_WIDTH = 300
const MAX_WIDTH = 640

const sideChatWidth = (storageKey: string): PanelWidth => ({
  storageKey,
  cssVariable: '--side-chat-width',
  defaultWidth: 380,
  // The panel is at the right, so its width is what remains beyond x. In a host of 1000, x = 550
  // gives 450, while x = 900 gives 100, which is raised to 300.
  widthAt: (x, hostWidth) => Math.min(MAX_WIDTH, Math.max(MIN_WIDTH, hostWidth - x)),
  edgeAt: (width, hostWidth) => hostWidth - width,
})

export const readerChatWidth = sideChatWidth('loomwell.documentReaderChatWidth')
export const applicationChatWidth = sideChatWidth('loomwell.appSideChatWidth')

const keyOf = (path: string) => `loomwell.appSideChatOpen:${path}`

/**
 * Only the stored text 'true' means open, so a document without an entry starts closed.
 */
const readIsOpen = (path: string | null) =>
  path !== null && path !== '' && localValues.readText(keyOf(path)) === 'true'

/**
 * Whether the chat about a document is open, wherever the document is shown. A document that was moved
 * may be known by its former path, too.
 */
export function useSideChatOpen(
  path: string | null,
  formerPath: string | null = null,
): [isOpen: boolean, setOpen: (isOpen: boolean) => void] {
  const [shown, setShown] = useState(() => ({ path, isOpen: readIsOpen(path) }))
  // When the path changes, its stored value is used in this very render, so the former document's
  // choice never shows for the new one.
  const current = shown.path === path ? shown : { path, isOpen: readIsOpen(path) }
  if (current !== shown) setShown(current)
  return [
    current.isOpen,
    (isOpen) => {
      setShown({ path, isOpen })
      // The set avoids writing twice when both paths are equal; null and empty paths are skipped.
      for (const each of new Set([path, formerPath]))
        if (each) localValues.writeText(keyOf(each), String(isOpen))
    },
  ]
}
