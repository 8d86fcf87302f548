import { having, listOf, text } from '@shared/json/checks'
import { keptValuesOf } from '@renderer/services/drafts/keptValues'
import {
  createScheduleClient,
  type Schedule,
} from '@renderer/services/loomwell/schedules/scheduleClient'
import type { Connection } from '@renderer/services/session/connection'
import { changesOf, formOf, isScheduleForm, newScheduleOf, type ScheduleForm } from './scheduleForm'

const NEW = 'new'

/** What was sent, as long as nobody knows whether it has arrived, and which schedules there were before. */
const isSentForm = having({ form: isScheduleForm, before: listOf(text) })

const isAs = (form: ScheduleForm, schedule: Schedule) =>
  Object.keys(changesOf(form, formOf(schedule))).length === 0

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
  async function find(form: ScheduleForm, before: readonly string[], signal: AbortSignal) {
    const schedules = await client.listSchedules(undefined, signal)
    return schedules.find((each) => !before.includes(each.id) && isAs(form, each))
  }

  return {
    /** Its form was saved or given up. */
    async forget() {
      // What another window has left goes with what was read.
      await readSent()
      kept.keep(NEW, null)
    },
    /** What has arrived of an earlier attempt becomes what the form says now. */
    async save(form: ScheduleForm, signal: AbortSignal): Promise<Schedule> {
      const sent = await readSent()
      const arrived = sent && (await find(sent.form, sent.before, signal))
      if (arrived) {
        if (isAs(form, arrived)) return arrived
        return client.updateSchedule(arrived.id, changesOf(form, formOf(arrived)), signal)
      }
      const before =
        sent?.before ?? (await client.listSchedules(undefined, signal)).map(({ id }) => id)
      kept.keep(NEW, { form, before })
      return client.createSchedule(newScheduleOf(form), signal)
    },
    /** The schedule that has come of it although the answer was lost. */
    async findSaved(form: ScheduleForm, signal: AbortSignal): Promise<Schedule | undefined> {
      const sent = await readSent()
      return sent && find(form, sent.before, signal)
    },
  }
}
