import { having, listOf, number, oneOf, text } from '@shared/json/checks'
import { useEffect, useMemo, useState } from 'react'
import type { Schedule } from '@renderer/services/loomwell/schedules/scheduleClient'
import type { Connection } from '@renderer/services/session/connection'
import { keptValuesOf } from '@renderer/services/session/keptValues'
import { emptyForm, formOf, type ScheduleForm } from './scheduleForm'

const isBuilderState = having({
  kind: oneOf(['interval', 'daily', 'weekly']),
  intervalUnit: oneOf(['minutes', 'hours']),
  intervalValue: number,
  hour: number,
  minute: number,
  weekdays: listOf(number),
})
const isBegunForm = having(
  {},
  {
    title: text,
    prompt: text,
    kind: oneOf(['one_shot', 'recurring']),
    when: text,
    recurrence: isBuilderState,
  },
)
type BegunForm = Partial<Omit<ScheduleForm, 'timezone'>>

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
  const kept = useMemo(
    () => keptValuesOf<BegunForm>(connection, 'schedule', isBegunForm),
    [connection],
  )
  /** Null until it is known what was typed before. */
  const [typed, setTyped] = useState<BegunForm | null>(null)
  useEffect(() => {
    let isShown = true
    void kept.read(id).then((found) => isShown && setTyped(found.at(-1) ?? {}))
    return () => {
      isShown = false
    }
  }, [kept, id])

  return {
    stored,
    form: typed && { ...stored, ...typed },
    change(part: BegunForm) {
      const next = { ...typed, ...part }
      setTyped(next)
      kept.keep(id, next)
    },
    forget: () => kept.keep(id, null),
  }
}
