import { useLocation, useNavigate } from 'react-router'
import type { DocumentReaderController, PinnedApplication } from '@renderer/features/documents'
import { shellLayout } from '../frame/shellLayout'
import { isOverlayPath } from '../pages'

/** Opens documents from anywhere: a page that leaves them no room gives way to the chat. */
export function useDocumentOpener(
  { openLoomwellPath }: DocumentReaderController,
  applications: readonly PinnedApplication[],
): DocumentReaderController['openLoomwellPath'] {
  const navigate = useNavigate()
  const { pathname } = useLocation()
  const hasRoom =
    !isOverlayPath(pathname) && shellLayout(pathname, applications, true).rightSlot === 'document'

  return async (path, options) => {
    const isInPanel = await openLoomwellPath(path, options)
    if (isInPanel && !hasRoom) void navigate('/')
    return isInPanel
  }
}
