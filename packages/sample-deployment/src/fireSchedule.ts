/*
 * Plays one run of a schedule from start to end. It moves the schedule on, announces the run to
 * its owner, puts the prompt into a conversation as the owner's message and lets a turn answer it.
 * Once that turn has ended, the outcome goes to the owner's inbox.
 */
import { isoTime } from './clock.ts'
import { nextRun } from './data/recurrence.ts'
import type { Schedule } from './data/schedules.ts'
import type { World } from './world.ts'

interface Firing {
  /** The agent gives up. */
  fails?: boolean
}

/** Runs a schedule as if its time had come. Resolves when its person was told how it went. */
export async function fireSchedule(
  world: World,
  schedule: Schedule,
  { fails = false }: Firing = {},
) {
  const { clock, data, events, turns } = world
  const { id, prompt, recurrence, timezone, title } = schedule
  const owner = data.person(schedule.user_id)
  // A conversation that is gone is replaced by a new one, whose id is stored below, so the next
  // run finds it.
  const conversation =
    data.chats.conversations.find((each) => each.id === schedule.conversation_id) ??
    data.chats.start({ title }, owner)
  const scheduled_for = isoTime(clock.now())
  // Happens before the turn, so a failing run counts as well: a schedule without recurrence is
  // completed either way.
  Object.assign(schedule, {
    conversation_id: conversation.id,
    last_run_at: scheduled_for,
    ...(recurrence
      ? { next_run: isoTime(nextRun(recurrence, clock.now(), timezone)) }
      : { next_run: null, status: 'completed' }),
  })
  const conversation_id = conversation.id
  events.publish(
    'notifications',
    'schedule.fired',
    { schedule_id: id, scheduled_for, title, conversation_id },
    { to: [owner.id] },
  )

  const origin = { origin: 'schedule', origin_ref: { schedule_id: id, title } }
  const question = data.chats.say(conversation, { role: 'user', content: prompt, ...origin })
  const turn = turns.begin(
    conversation,
    owner,
    question,
    fails ? (agent) => agent.fail('internal_error', 'The mail server does not answer.') : undefined,
  )
  // The answer is read only after this wait. Of the last message just the first line is sent:
  // "Done\nDetails" gives "Done".
  await turns.ended(turn.id)
  const [answer = ''] = conversation.messages.at(-1)?.content.split('\n') ?? []
  data.inbox.send(owner, owner, {
    body: fails ? `${title} failed` : answer,
    conversation_id,
    ...origin,
  })
}
