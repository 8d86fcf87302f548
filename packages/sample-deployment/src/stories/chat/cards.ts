/*
 * Adds things to an answer that a person can look at or act on: pictures, a PDF draft, schedules,
 * requests for apps and the offer of an older document version. Pictures and documents are set on
 * the answer itself, while the others are shown through activities that name a record or a
 * request. The schedule functions also write to the deployment's data and publish an event to the
 * owner. Postponing builds on planning: without a weekly schedule to change, it makes one.
 */
import { isoTime } from '../../clock.ts'
import { DEPLOYMENT_TIMEZONE } from '../../data/people.ts'
import { nextRun, type Recurrence } from '../../data/recurrence.ts'
import type { Schedule } from '../../data/schedules.ts'
import { newId, stableId } from '../../ids.ts'
import { storyText } from '../texts.ts'
import type { ChatAgent } from './chatAgent.ts'
import { chatScript } from './chatVerbs.ts'

/** Shows pictures of the team, and others that the person may attach. */
export async function showPictures(agent: ChatAgent) {
  const { origin } = agent.world.storage
  // The id comes from the description alone, so descriptions have to differ within the list. The
  // size goes into the address as well, and the description is encoded there because it contains
  // spaces.
  const found = (alt: string, photographer: string, width: number, height: number) => {
    const address = `${origin}/pictures/${width}x${height}/${encodeURIComponent(alt)}`
    const source = { sourceUrl: `${address}?source`, photographer, width, height }
    return { id: stableId(alt), alt, thumbnailUrl: address, attachUrl: address, ...source }
  }
  await chatScript('pictures')(agent)
  // Set once the script has played. This replaces the whole list, so pictures that the script
  // might have set would be gone.
  agent.answer.image_results = [
    found('a desk by a window', 'Signe Holm', 1200, 800),
    found('hands with a screwdriver', '', 800, 1200),
    found('a long shelf of lamps', 'Rui Matos', 2400, 600),
    found('evening light', 'Signe Holm', 1000, 1000),
  ]
}

/** Prepares a PDF, which the person has made when it reads well. */
export async function draftPdf(agent: ChatAgent) {
  await agent.run({ activity: 'tool_call', tool: 'draftPdfReport', message: 'Preparing PDF' })
  // Holds a preview but no finished file, which hasCurrentPdf says. The scope ties the document to
  // this conversation.
  agent.answer.generated_documents = [
    {
      id: newId(),
      type: 'pdf',
      title: 'Launch in two pages',
      estimatedPages: 2,
      hasCurrentPdf: false,
      warning: { message: 'The table on page two is wider than the page and was made smaller.' },
      previewHtml: storyText('report'),
      scopeType: 'chat',
      scopeId: agent.conversation.id,
    },
  ]
  await agent.say('The report has two pages. Look at it below before I make the PDF.')
}

/** Has the agent come back by itself every Monday. */
export async function planWeekly(agent: ChatAgent) {
  const { clock, data } = agent.world
  // Day 0 is Monday here, as the title and the closing sentence say. Whoever changes the day or
  // the time has to change those texts too.
  const recurrence: Recurrence = { type: 'weekly', weekdays: [0], hour: 8, minute: 30 }
  const now = isoTime(clock.now())
  // The time zone is the same one that nextRun gets below; with two different ones, next_run would
  // not fit the schedule that it belongs to.
  const schedule: Schedule = {
    id: newId(),
    user_id: agent.user.id,
    title: 'Open points on Monday',
    prompt: 'Read the open points of the launch and tell me what is late.',
    kind: 'recurring',
    recurrence,
    timezone: DEPLOYMENT_TIMEZONE,
    status: 'active',
    next_run: isoTime(nextRun(recurrence, clock.now(), DEPLOYMENT_TIMEZONE)),
    last_run_at: null,
    conversation_id: null,
    created_at: now,
    updated_at: now,
  }
  data.schedules.push(schedule)
  await tellOfSchedule(agent, schedule, 'created')
  await agent.say('Every Monday at half past eight you hear from me what is late.')
}

/** Has the newest schedule come an hour later, which the person can take back. */
export async function postpone(agent: ChatAgent) {
  const { clock, data } = agent.world
  // New schedules are pushed to the end, so searching from there finds the newest. Paused ones,
  // those of other people and those that are not weekly are passed over.
  const schedule = data.schedules.findLast(
    ({ recurrence, status, user_id }) =>
      user_id === agent.user.id && status === 'active' && recurrence?.type === 'weekly',
  )
  // Plans a first schedule instead of failing when there is none to postpone. The check also tells
  // the compiler that the recurrence below is a weekly one.
  if (schedule?.recurrence?.type !== 'weekly') return planWeekly(agent)
  // The copy has to be taken before Object.assign changes the stored schedule. A shallow one is
  // enough, since the recurrence is replaced by a new object and not edited. A second postponement
  // overwrites it, so one step back is kept for each schedule.
  data.earlierSchedules.set(schedule.id, { ...schedule })
  // Half past eight becomes half past nine. The remainder keeps the hour between 0 and 23, so 23
  // becomes 0.
  const recurrence = { ...schedule.recurrence, hour: (schedule.recurrence.hour + 1) % 24 }
  const next_run = isoTime(nextRun(recurrence, clock.now(), schedule.timezone))
  Object.assign(schedule, { recurrence, next_run, updated_at: isoTime(clock.now()) })
  await tellOfSchedule(agent, schedule, 'updated')
  await agent.say(`**${schedule.title}** comes an hour later from now on.`)
}

/**
 * Tells of a schedule twice: as an event addressed to its owner alone, and as an activity in the
 * answer. It reads the schedule as it is, so callers store and change it first. The owner's id is
 * left out of the event's payload.
 */
async function tellOfSchedule(agent: ChatAgent, schedule: Schedule, action: 'created' | 'updated') {
  const { user_id: _owner, ...shown } = schedule
  const audience = { to: [agent.user.id] }
  agent.world.events.publish('notifications', `schedule.${action}`, { schedule: shown }, audience)
  await agent.call({
    activity: 'schedule_change',
    tool: action === 'created' ? 'createSchedule' : 'updateSchedule',
    message: `${action === 'created' ? 'Scheduled' : 'Changed'} ${schedule.title}`,
    schedule_id: schedule.id,
    action,
    title: schedule.title,
    kind: schedule.kind,
    status: schedule.status,
    timezone: schedule.timezone,
    next_run: schedule.next_run,
    recurrence: schedule.recurrence,
    schedule_conversation_id: null,
  })
}

/** Asks for apps that it would need. */
export async function connectApps(agent: ChatAgent) {
  await agent.think('Free mornings stand in the calendar, and tasks in Linear. I see neither yet.')
  // Members in more are spread last and so win over the defaults, as the stock list does with its
  // reason and status. The request id joins turn and connector, which keeps the three requests of
  // one answer apart.
  const ask = (connector_key: string, label: string, connect_kind: string, more = {}) =>
    agent.call({
      activity: 'connector_connection_request',
      message: `Requested ${label} connection`,
      request_id: `${agent.turnId}:${connector_key}`,
      connector_key,
      label,
      connect_kind,
      reason: 'To find a free morning for the photos',
      status_at_request: 'not_connected',
      settings_section: 'apps',
      ...more,
    })
  await ask('google', 'Google Calendar', 'google_oauth')
  await ask('linear', 'Linear', 'managed_mcp_oauth', { reason: 'To see who works on the box' })
  await ask(stableId('app stock'), 'Stock list', 'workspace_app_toggle', {
    reason: 'To count the boxes',
    status_at_request: 'turned_off',
  })
  await agent.say('Connect your calendar and I look for a free morning.')
}

/** Proposes an earlier version of the launch plan. */
export async function proposeVersion(agent: ChatAgent) {
  const path = 'engineering/Launch/Launch plan.md'
  const { node } = agent.world.data.knowledge.open(path, agent.user)
  // The last entry of the list, or undefined for a document without stored versions; then no
  // request is shown.
  const version = node.versions.at(-1)
  await agent.read(path)
  if (version) {
    // The request id and expected_revision both hold the document's current revision, so a
    // proposal made after a later edit gets another id.
    await agent.call({
      activity: 'document_version_restore_request',
      tool: 'restoreDocumentVersion',
      message: 'Requested version restore',
      request_id: `${node.id}:${version.seq}:${node.revision}`,
      document_id: node.id,
      expected_revision: node.revision,
      path,
      title: 'Launch plan',
      seq: version.seq,
      version_created_at: version.created_at,
    })
  }
  await agent.say(
    'The freight was 1,800 euro before. I can bring that version back if you allow it.',
  )
}
