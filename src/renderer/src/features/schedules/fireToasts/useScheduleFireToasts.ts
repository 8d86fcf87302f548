/*
 * Subscribes the fire tracking to the notification frames of the current connection. When the
 * connection changes or the component unmounts, it unsubscribes and dismisses the toasts.
 */
import { useEffect, useState } from 'react'
import { toast } from '@renderer/kit/toasts/toastStore'
import type { ChatThreadController } from '@renderer/features/chat'
import type { Connection } from '@renderer/services/session/connection'
import { usePlatform } from '@renderer/services/session/platform'
import { createScheduleFireTracking } from './createScheduleFireTracking'

/** Tells the person of what their schedules do, and leads to where it is written. */
export function useScheduleFireToasts(
  connection: Connection | null,
  { openChatConversation }: ChatThreadController,
) {
  const { clock } = usePlatform()
  // Made once per mount, so the firings already told are remembered across connections. The
  // `clock` and `openChatConversation` of the first render stay in use.
  const [tracking] = useState(() =>
    createScheduleFireTracking({
      clock,
      toast,
      openConversation: (id) => void openChatConversation(id),
    }),
  )
  useEffect(() => {
    const unsubscribe = connection?.events.onNotificationFrame(tracking.handleFrame)
    return () => {
      unsubscribe?.()
      tracking.dismissAll()
    }
  }, [connection, tracking])
}
