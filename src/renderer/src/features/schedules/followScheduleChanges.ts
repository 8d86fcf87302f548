import { textOf } from '@shared/json/records'
import { scheduleIdFromEvent } from '@renderer/services/loomwell/schedules/scheduleClient'
import type { NotificationFrame } from '@renderer/services/loomwell/workspaceEvents'
import type { Connection } from '@renderer/services/session/connection'

/** A new connection brings many frames at once. */
const REFETCH_DEBOUNCE_MS = 300

/**
 * Tells which schedules have changed, or that any of them may have. Returns a function that ends this.
 */
export function followScheduleChanges(
  { clock, events }: Pick<Connection, 'clock' | 'events'>,
  onChanged: (isConcerned: (scheduleId: string) => boolean) => void,
): () => void {
  let changed = new Set<string | undefined>()
  let isAnyChanged = false
  let cancel = () => {}

  function tell() {
    const [ids, isAny] = [changed, isAnyChanged]
    changed = new Set()
    isAnyChanged = false
    onChanged((id) => isAny || ids.has(id))
  }

  const unsubscribe = events.onNotificationFrame((frame: NotificationFrame) => {
    const type = textOf(frame.type) ?? ''
    if (type === 'sync_required') isAnyChanged = true
    else if (type.startsWith('schedule.')) changed.add(scheduleIdFromEvent(frame))
    else return
    cancel()
    cancel = clock.after(REFETCH_DEBOUNCE_MS, tell)
  })
  return () => {
    unsubscribe()
    cancel()
  }
}
