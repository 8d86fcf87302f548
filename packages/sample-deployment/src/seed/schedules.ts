/*
 * Sets up the scheduled prompts of two people as if they had been running for some time. Recurring
 * ones get their last and next run from the recurrence itself, one-time ones are given them by
 * hand. For the launch overview the last run is also played out: a conversation is started,
 * relived from the time of that run, and announced in Maria's inbox. Schedule, conversation and
 * message point at each other by id, so the ids are settled before the replay.
 */
import { DAY, HOUR, isoTime } from '../clock.ts'
import { DEPLOYMENT_TIMEZONE, type Person } from '../data/people.ts'
import { nextRun, type Recurrence } from '../data/recurrence.ts'
import type { Schedule } from '../data/schedules.ts'
import { stableId } from '../ids.ts'
import type { World } from '../world.ts'
import type { PastClock } from '../pastClock.ts'
import { parseScript } from '../stories/script.ts'
import { relive } from './chats.ts'
import { fillDates, workday } from '../dates.ts'
import type { Team } from './people.ts'

const OVERVIEW = `
@read engineering/Launch/Open points.md

@say

Three points are open, none is late. Ines has the next one: the certificate for the EU plug, due on {{+9}}. Prices follow on {{+12}}, the photos of the packaging on {{+14}}.
`

/** What the agent does by itself, and the last thing that came of it. */
export async function seedSchedules(world: World, clock: PastClock, { maria, tomas }: Team) {
  const { data } = world
  const now = clock.now()

  function add(
    person: Person,
    title: string,
    prompt: string,
    timing: Pick<Schedule, 'kind' | 'recurrence' | 'status' | 'next_run' | 'last_run_at'>,
  ): Schedule {
    // The id comes from the title alone, so two schedules must not share a title, even if they
    // belong to different people.
    const schedule = {
      id: stableId(`schedule ${title}`),
      user_id: person.id,
      title,
      prompt: fillDates(prompt, now),
      timezone: DEPLOYMENT_TIMEZONE,
      conversation_id: null,
      created_at: isoTime(now - 20 * DAY),
      updated_at: isoTime(now - 20 * DAY),
      ...timing,
    }
    data.schedules.push(schedule)
    return schedule
  }
  function recurring(person: Person, title: string, prompt: string, recurrence: Recurrence) {
    const after = (instant: number) => nextRun(recurrence, instant, DEPLOYMENT_TIMEZONE)
    // Starts a little over eight days back, so that even a weekly schedule has a run before now.
    let last = after(now - 8 * DAY - 2 * HOUR)
    // Walks on until the next run would lie in the future. For a daily run at 17:00, seen on 10
    // March at 09:00, it stops at 9 March 17:00, and the next run is 10 March 17:00. It ends only
    // because each run is later than the one before.
    while (after(last) <= now) last = after(last)
    return add(person, title, prompt, {
      kind: 'recurring',
      recurrence,
      status: 'active',
      next_run: isoTime(after(last)),
      last_run_at: isoTime(last),
    })
  }
  const once = { kind: 'one_shot' as const, recurrence: null }

  const overview = recurring(
    maria,
    'Launch overview',
    'Read the open points of the launch. Tell me in three sentences what is late, what is next and who has it.',
    { type: 'weekly', weekdays: [0, 1, 2, 3, 4], hour: 8, minute: 30 },
  )
  const conversation = data.chats.start({ title: overview.title }, maria)
  const ranAt = Date.parse(overview.last_run_at ?? '')
  // Replaces the id that the conversation was started with, in the same step as the schedule's
  // reference, so that the two agree.
  overview.conversation_id = conversation.id = stableId('conversation Launch overview')
  conversation.created_at = isoTime(ranAt)
  const origin_ref = { schedule_id: overview.id, title: overview.title }
  // The prompt is read back from the schedule because `add` has already filled in its dates.
  const asked = { verb: 'ask', words: '', text: overview.prompt }
  const origin = { origin: 'schedule', origin_ref }
  await relive({ world, clock, conversation, user: maria, from: ranAt, origin }, [
    asked,
    ...parseScript(fillDates(OVERVIEW, now)),
  ])
  // Dated nine seconds after the run began, and sent by Maria to herself. It carries the same
  // origin as the conversation.
  data.inbox.send(maria, maria, {
    body: fillDates('Three points are open, none is late. The next one is due on {{+9}}.', now),
    created_at: isoTime(ranAt + 9000),
    origin: 'schedule',
    origin_ref,
    conversation_id: conversation.id,
  })

  recurring(
    maria,
    'What resellers asked',
    'Collect the questions that came in since yesterday and sort them by how often they were asked.',
    { type: 'daily', hour: 17, minute: 0 },
  )
  // A one-time schedule that is still to come has a next run and no last one; the completed one
  // below has it the other way round.
  add(
    maria,
    'Book the photographer',
    'Remind me to book the photographer for {{+11}} if the second print has come.',
    { ...once, status: 'scheduled', next_run: isoTime(workday(now, 6)), last_run_at: null },
  )
  add(maria, 'Ask for the first print', 'Ask the printer when the first print of the box comes.', {
    ...once,
    status: 'completed',
    next_run: null,
    last_run_at: isoTime(workday(now, -9)),
  })
  recurring(
    tomas,
    'Stock below 100',
    'Look at the stock list. Tell me only if something fell below 100 pieces.',
    { type: 'interval', unit: 'hours', value: 6 },
  )
}
