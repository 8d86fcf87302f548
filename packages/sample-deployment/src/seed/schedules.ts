import { DAY, HOUR, isoTime } from '../clock.ts'
import { DEPLOYMENT_TIMEZONE, type Person } from '../data/people.ts'
import { nextRun, type Recurrence } from '../data/recurrence.ts'
import { stableId } from '../ids.ts'
import type { World } from '../world.ts'
import { fillDates, workday } from './dates.ts'
import type { Team } from './people.ts'

export function seedSchedules({ clock, data }: World, { maria, tomas }: Team) {
  const now = clock.now()
  const add = (
    person: Person,
    title: string,
    prompt: string,
    recurrence: Recurrence | null,
    next: number | null,
  ) =>
    data.schedules.push({
      id: stableId(`schedule ${title}`),
      user_id: person.id,
      title,
      prompt: fillDates(prompt, now),
      kind: recurrence ? 'recurring' : 'one_shot',
      recurrence,
      timezone: DEPLOYMENT_TIMEZONE,
      status: recurrence ? 'active' : next ? 'scheduled' : 'completed',
      next_run: next ? isoTime(next) : null,
      last_run_at: recurrence || !next ? isoTime(now - 4 * HOUR) : null,
      conversation_id: null,
      created_at: isoTime(now - 20 * DAY),
      updated_at: isoTime(now - 20 * DAY),
    })
  const recurring = (person: Person, title: string, prompt: string, rule: Recurrence) =>
    add(person, title, prompt, rule, nextRun(rule, now, DEPLOYMENT_TIMEZONE))

  recurring(
    maria,
    'Launch overview',
    'Read the open points of the launch. Tell me in three sentences what is late, what is next and who has it.',
    { type: 'weekly', weekdays: [0, 3], hour: 8, minute: 30 },
  )
  recurring(
    maria,
    'What resellers asked',
    'Collect the questions that came in since yesterday and sort them by how often they were asked.',
    { type: 'daily', hour: 17, minute: 0 },
  )
  add(
    maria,
    'Book the photographer',
    'Remind me to book the photographer for {{+11}} if the second print has come.',
    null,
    workday(now, 6),
  )
  add(
    maria,
    'Ask for the first print',
    'Ask the printer when the first print of the box comes.',
    null,
    null,
  )
  recurring(
    tomas,
    'Stock below 100',
    'Look at the stock list. Tell me only if something fell below 100 pieces.',
    { type: 'interval', unit: 'hours', value: 6 },
  )
}
