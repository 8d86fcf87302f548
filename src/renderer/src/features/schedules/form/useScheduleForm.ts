import { useState } from 'react'
import type { Schedule } from '@renderer/services/loomwell/schedules/scheduleClient'
import type { Connection } from '@renderer/services/session/connection'
import { useKeptValue } from '@renderer/services/drafts/useKeptValue'
import { createNewScheduleSaver } from './createNewScheduleSaver'
import { type BegunForm, emptyForm, formOf, isBegunForm } from './scheduleForm'

/**
 * The form of a schedule, or of a new one. What somebody has typed there is kept until it is saved or given up,
 * also when they look at something else or the program ends.
 */
export function useScheduleForm(
  connection: Connection,
  schedule: Schedule | null,
  defaultTimezone: string,
) {
  /** As it was when the editing began, whatever is shown or comes later. */
  const [stored] = useState(() => (schedule ? formOf(schedule) : emptyForm(defaultTimezone)))
  const id = schedule?.id ?? 'new'
  const [typed, keep] = useKeptValue<BegunForm>(connection, 'schedule', id, isBegunForm)
  return {
    stored,
    /** Null until it is known what was typed before. */
    form: typed === undefined ? null : { ...stored, ...typed },
    change: (part: BegunForm) => keep({ ...typed, ...part }),
    forget() {
      keep(null)
      if (!schedule) void createNewScheduleSaver(connection).forget()
    },
  }
}
