import { useEffect, useEffectEvent, useMemo } from 'react'
import { useStore } from 'zustand'
import { createStore } from 'zustand/vanilla'
import { providedValue } from '@renderer/kit/lib/providedValue'
import { localValues } from '@renderer/kit/lib/storedValues'
import { useNavigate } from '@renderer/kit/router/Router'
import { useConnection } from '@renderer/services/session/connection'
import { usePlatform } from '@renderer/services/session/platform'
import { useIsMainWindow } from '@renderer/services/session/windowBootstrap'
import { useWorkflowProtocol } from '@renderer/services/session/workflowCapabilities'
import {
  createNotificationUnread,
  NOTHING_UNREAD,
  type UnreadSummary,
} from './createNotificationUnread'
import { findSystemNotices } from './systemNotices'

interface InboxUnread extends UnreadSummary {
  /** For the inbox, which knows sooner than the next count whether something unread is left. */
  onInboxUnreadChange(hasUnread: boolean): void
}

export const [InboxUnreadProvider, useInboxUnread] = providedValue<InboxUnread>('the unread count')

const nothingUnread = createStore<UnreadSummary>()(() => NOTHING_UNREAD)
const ignore = () => undefined

/** Made once for each window. The main window alone counts what waits in the inbox, and alerts its person. */
export function useInboxUnreadController(): InboxUnread {
  const connection = useConnection()
  const navigate = useNavigate()
  const { bridge, clock } = usePlatform()
  const isMainWindow = useIsMainWindow()
  const protocol = useWorkflowProtocol()

  const controller = useMemo(
    () =>
      connection && isMainWindow
        ? createNotificationUnread({
            connection,
            clock,
            values: localValues,
            findSystemNotices: () => findSystemNotices(bridge),
          })
        : null,
    [connection, bridge, clock, isMainWindow],
  )
  const goTo = useEffectEvent(navigate)
  useEffect(() => {
    if (!controller || !protocol) return
    return controller.start(protocol, (workflowReview) =>
      goTo('/inbox', { state: { workflowReview } }),
    )
  }, [controller, protocol])

  const summary = useStore(controller?.store ?? nothingUnread)
  return useMemo(
    () => ({ ...summary, onInboxUnreadChange: controller?.onInboxUnreadChange ?? ignore }),
    [summary, controller],
  )
}
