import { useEffect, useEffectEvent, useMemo } from 'react'
import {
  createScheduleClient,
  type Schedule,
} from '@renderer/services/loomwell/schedules/scheduleClient'
import type { Connection } from '@renderer/services/session/connection'
import { useResource } from '@renderer/services/reading/useResource'
import { followScheduleChanges } from './followScheduleChanges'

/** The list of schedules and the chosen one, as new as the deployment tells. */
export function useSchedules(connection: Connection, selectedId: string | null) {
  const client = useMemo(() => createScheduleClient(connection.transport), [connection])
  const list = useResource((signal) => client.listSchedules(undefined, signal), {
    remembered: 'schedules',
  })
  /** The one before stays until the chosen one has been read. */
  const chosen = useResource<Schedule | null>(
    async (signal) => (selectedId === null ? null : client.getSchedule(selectedId, signal)),
    { revision: selectedId },
  )

  const refresh = useEffectEvent((isConcerned: (id: string) => boolean) => {
    void list.refresh()
    if (selectedId !== null && isConcerned(selectedId)) void chosen.refresh()
  })
  useEffect(
    () => followScheduleChanges(connection, (isConcerned) => refresh(isConcerned)),
    [connection],
  )

  return {
    client,
    list,
    chosen,
    /** After a change of this window. */
    async refresh() {
      await Promise.all([list.refresh(), chosen.refresh()])
    },
    /** Shows what has just been stored. */
    show(schedule: Schedule) {
      chosen.replace(schedule)
      void list.refresh()
    },
  }
}
