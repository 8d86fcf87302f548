import { useEffect, useEffectEvent, useMemo } from 'react'
import { useStore } from 'zustand'
import { createStore } from 'zustand/vanilla'
import { localValues } from '@renderer/kit/lib/storedValues'
import type { Connection } from '@renderer/services/session/connection'
import { usePlatform } from '@renderer/services/session/platform'
import { useIsMainWindow } from '@renderer/services/session/windowBootstrap'
import { useWorkflowTriggersV3 } from '@renderer/services/session/workflowCapabilities'
import {
  createNotificationUnread,
  NOTHING_UNREAD,
  type UnreadSummary,
} from './createNotificationUnread'
import { findSystemNotices } from './systemNotices'
import type { WorkflowReviewAlertTarget } from './workflowReviewTarget'

const nothingUnread = createStore<UnreadSummary>()(() => NOTHING_UNREAD)
const ignore = () => undefined

/** What waits in the person's inbox. The main window alone counts it, and alerts them. */
export function useNotificationUnreadController(
  connection: Connection | null,
  onOpenReview: (target: WorkflowReviewAlertTarget) => void,
) {
  const { clock } = usePlatform()
  const isMainWindow = useIsMainWindow()
  const protocol = useWorkflowTriggersV3() ? 3 : 2

  const controller = useMemo(
    () =>
      connection && isMainWindow
        ? createNotificationUnread({
            connection,
            clock,
            values: localValues,
            findSystemNotices,
          })
        : null,
    [connection, clock, isMainWindow],
  )
  const openReview = useEffectEvent(onOpenReview)
  useEffect(
    () => controller?.start(protocol, (target) => openReview(target)),
    [controller, protocol],
  )

  return {
    ...useStore(controller?.store ?? nothingUnread),
    onInboxUnreadChange: controller?.onInboxUnreadChange ?? ignore,
  }
}
