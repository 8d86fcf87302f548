/*
 * Ties the life of an unread controller to the connection and hands its store's state to the
 * component. A new connection brings a new controller; the effect starts it and stops the former
 * one. Without a controller, a constant empty store and a callback that does nothing stand in, so
 * callers get the same shape.
 */
import { useContext, useEffect, useEffectEvent, useMemo } from 'react'
import { useStore } from 'zustand'
import { createStore } from 'zustand/vanilla'
import { localValues } from '@renderer/lib/storedValues'
import type { Connection } from '@renderer/session/connection'
import { usePlatform } from '@renderer/session/platform'
import { ChatWindowContext } from '@renderer/session/windowBootstrap'
import { useWorkflowTriggersV3 } from '@renderer/session/workflowCapabilities'
import {
  createNotificationUnread,
  NOTHING_UNREAD,
  type UnreadSummary,
} from './createNotificationUnread'
import { findSystemNotices } from './systemNotices'
import type { WorkflowReviewAlertTarget } from './workflowReviewTarget'

/**
 * Shared and created once, so `useStore` can be called on every render without subscribing to a
 * new store each time.
 */
const nothingUnread = createStore<UnreadSummary>()(() => NOTHING_UNREAD)
const ignore = () => undefined

/** What waits in the person's inbox. A window with a single chat has none, and alerts nobody either. */
export function useNotificationUnreadController(
  connection: Connection | null,
  onOpenReview: (target: WorkflowReviewAlertTarget) => void,
) {
  const { clock } = usePlatform()
  const isChatWindow = useContext(ChatWindowContext) !== null
  const protocol = useWorkflowTriggersV3() ? 3 : 2

  const controller = useMemo(
    () =>
      connection && !isChatWindow
        ? createNotificationUnread({
            connection,
            clock,
            values: localValues,
            findSystemNotices,
          })
        : null,
    [connection, clock, isChatWindow],
  )
  // Lets alerts reach the newest `onOpenReview` without a restart whenever the caller passes
  // another function.
  const openReview = useEffectEvent(onOpenReview)
  // What `start` returns serves as the cleanup. A changed protocol restarts the same controller,
  // so its store stays.
  useEffect(
    () => controller?.start(protocol, (target) => openReview(target)),
    [controller, protocol],
  )

  return {
    ...useStore(controller?.store ?? nothingUnread),
    onInboxUnreadChange: controller?.onInboxUnreadChange ?? ignore,
  }
}
