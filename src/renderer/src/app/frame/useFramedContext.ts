/*
 * Wraps the outlet context for pages inside the frame: it adds the unread count of the inbox and
 * replaces one method of the document reader, so that opening a path leaves the chat transcript
 * where it was scrolled to.
 */
import { type RefObject, useMemo } from 'react'
import { useNavigate } from 'react-router'
import type { DocumentReaderController } from '@renderer/features/documents'
import { useConnection } from '@renderer/services/session/connection'
import { useNotificationUnreadController } from '../notifications/useNotificationUnreadController'
import type { AppOutletContext, FramedOutletContext } from '../outletContext'
import { preserveActiveChatScroll } from './preserveActiveChatScroll'

/** Adds what the frame knows itself: what waits in the inbox, and the room that documents take. */
export function useFramedContext(
  outletContext: AppOutletContext,
  frame: RefObject<HTMLElement | null>,
): FramedOutletContext {
  const navigate = useNavigate()
  // The review travels in the location state, not in the address.
  const { unreadCount, onInboxUnreadChange } = useNotificationUnreadController(
    useConnection(),
    (workflowReview) => navigate('/inbox', { state: { workflowReview } }),
  )
  const { documentReader } = outletContext
  // Keeps the same controller between renders until the reader underneath changes, so effects that
  // depend on it do not run again.
  const framedReader = useMemo(
    (): DocumentReaderController => ({
      ...documentReader,
      // Reads the ref at the time of the call, since the element is not there yet during the first
      // render.
      openLoomwellPath: (path, options) =>
        preserveActiveChatScroll(frame.current, () =>
          documentReader.openLoomwellPath(path, options),
        ),
    }),
    [documentReader, frame],
  )
  return {
    ...outletContext,
    documentReader: framedReader,
    notificationUnreadCount: unreadCount,
    onNotificationUnreadChange: onInboxUnreadChange,
  }
}
