import { type Checked, having, listOf, text } from '@shared/json/checks'
import { keptValuesOf } from '@renderer/services/drafts/keptValues'
import {
  createScheduleClient,
  type Schedule,
} from '@renderer/services/loomwell/schedules/scheduleClient'
import type { Connection } from '@renderer/services/session/connection'
import { changesOf, formOf, isScheduleForm, newScheduleOf, type ScheduleForm } from './scheduleForm'

const NEW = 'new'

/** What was sent, as long as nobody knows whether it has arrived, and which schedules there were before. */
const isSentForm = having(
  { form: isScheduleForm, before: listOf(text) },
  /** The schedule that has come of it, once it was found. */
  { id: text },
)
type SentForm = Checked<typeof isSentForm>

const isSame = (form: ScheduleForm, other: ScheduleForm) =>
  Object.keys(changesOf(form, other)).length === 0

/** Others may have changed it since: either it still has the instructions, or all but them. */
function isMadeOf(form: ScheduleForm, schedule: Schedule): boolean {
  const { prompt, ...changes } = changesOf(form, formOf(schedule))
  return prompt === undefined || Object.keys(changes).length === 0
}

/**
 * Makes one schedule of a form, however often that is sent: an answer may be lost, also with the window that waits
 * for it.
 */
export function createNewScheduleSaver(
  connection: Pick<Connection, 'session' | 'drafts' | 'transport'>,
) {
  const client = createScheduleClient(connection.transport)
  const kept = keptValuesOf(connection, 'sent-schedule', isSentForm)

  const readSent = async () => (await kept.read(NEW)).at(-1)
  async function find({ id, form, before }: SentForm, signal: AbortSignal) {
    const schedules = await client.listSchedules(undefined, signal)
    return schedules.find((each) =>
      id ? each.id === id : !before.includes(each.id) && isMadeOf(form, each),
    )
  }

  return {
    /** Its form was saved or given up. */
    async forget() {
      // What another window has left goes with what was read.
      await readSent()
      kept.keep(NEW, null)
    },
    /** What people have corrected since an earlier attempt is changed in the schedule that has come of that. */
    async save(form: ScheduleForm, signal: AbortSignal): Promise<Schedule> {
      const sent = await readSent()
      const arrived = sent && (await find(sent, signal))
      if (arrived) {
        if (isSame(form, sent.form)) return arrived
        kept.keep(NEW, { ...sent, id: arrived.id })
        return client.updateSchedule(arrived.id, changesOf(form, sent.form), signal)
      }
      const before =
        sent?.before ?? (await client.listSchedules(undefined, signal)).map(({ id }) => id)
      kept.keep(NEW, { form, before })
      return client.createSchedule(newScheduleOf(form), signal)
    },
    /** The schedule that has come of it although the answer was lost. */
    async findSaved(form: ScheduleForm, signal: AbortSignal): Promise<Schedule | undefined> {
      const sent = await readSent()
      const arrived = sent && (await find(sent, signal))
      const isSaved = arrived && (isSame(form, sent.form) || isSame(form, formOf(arrived)))
      return isSaved ? arrived : undefined
    },
  }
}
