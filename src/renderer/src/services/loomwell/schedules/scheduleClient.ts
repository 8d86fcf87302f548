import { having, listOf, nullable, text, type Checked } from '@shared/json/checks'
import { isRecord, textOf, type JsonRecord } from '@shared/json/records'
import { admit, withReadableRows } from '../invalidAnswer'
import { commandsOf } from '../requestCommand'
import type { LoomwellTransport } from '../transport'
import type { Recurrence } from './recurrence'

const isSchedule = having(
  {
    id: text,
    title: text,
    prompt: text,
    /** "one_shot" or "recurring". */
    kind: text,
    /** The zone whose clocks the schedule goes by. */
    timezone: text,
    /** "scheduled", "active", "completed" or "cancelled". */
    status: text,
  },
  {
    /** Read by those who word it. */
    recurrence: nullable(isRecord),
    next_run: nullable(text),
    last_run_at: nullable(text),
  },
)
/** A prompt that the deployment's agent runs at set times. */
export type Schedule = Checked<typeof isSchedule>

export interface NewSchedule {
  title: string
  prompt: string
  kind: 'one_shot' | 'recurring'
  timezone: string
  /** Of a one-shot schedule: date and time in its own zone, such as "2026-05-04T09:30". */
  when?: string
  /** Of a recurring one. */
  recurrence?: Recurrence
}

const hasSchedules = having({ schedules: listOf(isSchedule) })
const hasSchedule = having({ schedule: isSchedule })

export function createScheduleClient({ runCommand }: Pick<LoomwellTransport, 'runCommand'>) {
  const ask = commandsOf(runCommand, 'schedules.')

  return {
    /** Those of one status, or all. */
    listSchedules: async (status?: string, signal?: AbortSignal) =>
      admit(
        withReadableRows(await ask('list', { status }, signal), { schedules: isSchedule }),
        hasSchedules,
      ).schedules,
    getSchedule: async (id: string, signal?: AbortSignal) =>
      admit(await ask('get', { id }, signal), hasSchedule).schedule,
    createSchedule: async (payload: NewSchedule, signal?: AbortSignal) =>
      admit(await ask('create', { payload }, signal), isSchedule),
    updateSchedule: async (id: string, payload: Partial<NewSchedule>, signal?: AbortSignal) =>
      admit(await ask('update', { id, payload }, signal), isSchedule),
    /** Cancels it; it stays listed and can be brought back. */
    deleteSchedule: (id: string, signal?: AbortSignal) => ask('delete', { id }, signal),
    /** Brings a cancelled one back. */
    revertSchedule: (id: string, signal?: AbortSignal) => ask('revert', { id }, signal),
  }
}

/** The schedule that a frame of the notifications channel is about. */
export function scheduleIdFromEvent({ payload }: JsonRecord): string | undefined {
  if (!isRecord(payload)) return undefined
  return textOf(isRecord(payload.schedule) ? payload.schedule.id : payload.schedule_id)
}
