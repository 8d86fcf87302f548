/*
 * Fills the desk of a small team: inbox, schedules, calendar, roles, providers, apps, agents and a
 * pinned document. Each function takes the world and the team and writes straight into the world's
 * data. Times are counted from the clock, so the sample looks current whenever it is seeded. The
 * parts tell one story and are tied together by equal stableId texts and equal day offsets, so a
 * title or an offset changed in one place has to change in the others. The inbox also looks for a
 * conversation of Maria's, which must be there before if the message is to link to it.
 */
import { DAY, HOUR, isoTime, MINUTE } from '../clock.ts'
import { capabilityCatalogue } from '../data/access.ts'
import { agentSeeds, createAgent } from '../data/agents.ts'
import type { CalendarEvent } from '../data/calendar.ts'
import { DEPLOYMENT_TIMEZONE, type Person } from '../data/people.ts'
import { nextRun, type Recurrence } from '../data/recurrence.ts'
import { stableId } from '../ids.ts'
import type { World } from '../world.ts'
import { fillDates, workday } from './dates.ts'
import type { Team } from './people.ts'

export function seedInbox({ clock, data }: World, { maria, ines, tomas, jonas }: Team) {
  const now = clock.now()
  const conversation = data.chats.conversations.find(({ user_id }) => user_id === maria.id)
  const at = (hours: number) => isoTime(now - hours * HOUR)
  // The receiver comes before the sender. Dates in the body are filled in here, and more is spread
  // last, so it can add fields or replace the body and the time.
  const send = (to: Person, from: Person, body: string, hoursAgo: number, more = {}) =>
    data.inbox.send(to, from, { body: fillDates(body, now), created_at: at(hoursAgo), ...more })

  send(
    maria,
    ines,
    'Two of the new plugs passed our pull test. The third one tomorrow. [[engineering/Launch/Safety test.md|Safety test]]',
    1.5,
    {
      priority: 'high',
      document_path: 'engineering/Launch/Safety test.md',
    },
  )
  // Sent from Maria to herself, as the result of her own schedule. The schedule_id uses the same
  // text as seedSchedules does for this title, and the four hours match the last_run_at set there.
  send(
    maria,
    maria,
    '**Monday overview.** Three points are open, none is late. The first decides the date: the certificate on {{+9}}.',
    4,
    {
      origin: 'schedule',
      origin_ref: { title: 'Launch overview', schedule_id: stableId('schedule Launch overview') },
      conversation_id: conversation?.id ?? null,
    },
  )
  // The date in the text falls on the same day as the calendar entry for the price list, since
  // both move twelve days on and skip the weekend in the same way.
  send(
    maria,
    tomas,
    'Can you look at the last sentence of the price list? I would like to send it on {{+12}}.',
    22,
    {
      document_path: 'operations/Prices/Reseller prices.md',
    },
  )
  // A message with read_at counts as read. It has to be later than the sending: sent 29 hours ago,
  // read 27 hours ago.
  send(
    maria,
    jonas,
    'Alba is free in the register, Vinter has one old entry. I ask what it is for.',
    29,
    {
      read_at: at(27),
      document_path: 'brand/Words/Name candidates.md',
    },
  )
  send(maria, ines, 'Rui sent the photo of the first plug. It looks like a plug.', 98, {
    read_at: at(97),
  })
  send(
    ines,
    maria,
    'Thank you for the pull test. Write the third number down as well, even if it is dull.',
    1,
  )
  send(tomas, maria, 'The photos come on {{+11}}, so they are there before the samples.', 20)
  send(jonas, tomas, 'The landlord wants the floor repaired. You have the photos?', 50)
}

export function seedSchedules({ clock, data }: World, { maria, tomas }: Team) {
  const now = clock.now()
  // Two arguments decide the state. With a recurrence the entry is recurring and active; without
  // one it is a one-shot, scheduled if next is given and completed if it is null. One that is
  // still scheduled has no last run, the others ran four hours ago.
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
  // The next run is worked out from the rule itself, in the same timezone that add stores, so the
  // two can't disagree.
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
  // No recurrence but a next run, so this one is still waiting. The run keeps the present time of
  // day and moves to Monday if the sixth day is on a weekend.
  add(
    maria,
    'Book the photographer',
    'Remind me to book the photographer for {{+11}} if the second print has come.',
    null,
    workday(now, 6),
  )
  // Neither a recurrence nor a next run, which makes this the example of a completed one-shot.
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

export function seedCalendar({ clock, data }: World, team: Team) {
  const now = clock.now()
  // Midnight in UTC, the base for the days of the events. Rounding down to whole days works
  // because the time is counted in milliseconds since the epoch.
  const midnight = Math.floor(now / DAY) * DAY
  const own = stableId('calendar Maria')
  const shared = stableId('calendar Northlight')
  // Both calendars belong to Maria and to the same provider as the connection added below, also
  // the shared one.
  const source = { user_id: team.maria.id, provider: 'google' as const, selected: true }
  const fresh = { stale: false, error: null, last_synced_at: isoTime(now) }
  data.calendar.sources.push(
    { id: own, name: 'Maria Lindqvist', ...source, ...fresh },
    { id: shared, name: 'Northlight', ...source, ...fresh },
  )
  data.connections.push({
    user_id: team.maria.id,
    provider: 'google',
    email: team.maria.email,
    connected_at: isoTime(now - 90 * DAY),
    updated_at: isoTime(now - 90 * DAY),
  })

  const guests = (...people: Person[]) =>
    people.map(({ email, full_name }) => ({ name: full_name ?? '', email, response: 'accepted' }))
  // The start is part of the id because titles repeat: the four standing meetings differ only by
  // it. Events go to Maria's own calendar unless more names another source.
  const add = (title: string, start: number, minutes: number, more: Partial<CalendarEvent> = {}) =>
    data.calendar.events.push({
      id: stableId(`event ${title} ${start - midnight}`),
      source_id: own,
      title,
      start_at: isoTime(start),
      end_at: isoTime(start + minutes * MINUTE),
      status: 'active',
      all_day: false,
      timezone: DEPLOYMENT_TIMEZONE,
      attendees: [],
      ...more,
    })
  // Takes a day offset and an hour in UTC, where 8.5 means half past eight. On a Friday, on(1, 10)
  // lands on Saturday and moves to Monday at ten.
  const on = (days: number, hour: number) =>
    Math.floor(workday(midnight, days) / DAY) * DAY + hour * HOUR
  // The end date is exclusive: a one-day event ends on the date after its start, just as end_at is
  // 24 hours after start_at.
  const allDay = (title: string, days: number) => {
    const start = on(days, 0)
    add(title, start, 24 * 60, {
      source_id: shared,
      all_day: true,
      start_date: isoTime(start).slice(0, 10),
      end_date: isoTime(start + DAY).slice(0, 10),
    })
  }
  const { ines, jonas, maria, tomas } = team
  const call = { join_url: 'https://meet.northlight.example/launch' }

  // One event is always near, so that its reminder can be seen.
  add('Third plug, pull test', now + 12 * MINUTE, 30, {
    location: 'Workshop',
    attendees: guests(ines, maria),
  })
  // The offsets are 1, 8, 15 and 22 days, so the four meetings share a weekday, and a weekend
  // moves them all by the same amount.
  for (const week of [0, 1, 2, 3]) {
    add('Ten minutes, standing', on(week * 7 + 1, 8.5), 10, {
      source_id: shared,
      attendees: guests(maria, ines, tomas, jonas),
      ...call,
    })
  }
  add('Prices with Tomás', on(1, 10), 45, { attendees: guests(maria, tomas), ...call })
  add('Second print of the box', on(6, 14), 60, {
    location: 'Printer, Rua do Ouro 14',
    description: 'Bring the old box and the lamp. Look at the green by the window first.',
  })
  add('Names: Vinter or Alba?', on(7, 11), 30, { attendees: guests(maria, ines, jonas) })
  add('Photographs of the box', on(11, 9), 240, { location: 'Studio' })
  add('Train to Porto', on(4, 7), 190, { description: 'Seat 42, coach 3.' })
  // The three all-day offsets match the texts: 9 is the certificate and 12 the price list in the
  // inbox, and 21 is the launch from which fillDates takes the quarter.
  allDay('Answer of the laboratory', 9)
  allDay('Price list goes out', 12)
  allDay('Launch', 21)
}

export function seedAdministration({ clock, data }: World, { ines, jonas, maria, tomas }: Team) {
  // Thirty days ago, not the present; the email setup below uses it as its last validation.
  const now = isoTime(clock.now() - 30 * DAY)
  const all = [maria, ines, tomas, jonas].map(({ id }) => id)
  const everything = capabilityCatalogue.map(({ key }) => key)
  // Jonas is in two roles, Super Admin and Member, because the Member role lists the whole team.
  // The fixed roles carry a default_key, the custom one has null.
  data.access.roles.push(
    {
      id: stableId('role super admin'),
      name: 'Super Admin',
      fixed: true,
      default_key: 'super_admin',
      capabilities: everything,
      spaces: {},
      members: [jonas.id],
    },
    {
      id: stableId('role member'),
      name: 'Member',
      fixed: true,
      default_key: 'member',
      capabilities: ['use_company_wide_search'],
      spaces: {},
      members: all,
    },
    {
      id: stableId('role hiring'),
      name: 'Hiring',
      fixed: false,
      default_key: null,
      capabilities: ['manage_invitations'],
      spaces: { [stableId('space people')]: 'writer' },
      members: [ines.id],
    },
  )
  data.access.changed(jonas, 'access.role_create', stableId('role hiring'))

  // The model choices below refer to the provider by this id, and the names they choose have to be
  // in its models list.
  const provider = stableId('provider northlight')
  data.aiProviders.push({
    id: provider,
    name: 'Northlight AI',
    preset_key: 'northlight-ai',
    adapter_type: 'api_key',
    auth_method: 'api_key',
    is_active: true,
    configured: true,
    is_default: true,
    default_model: 'lumen-2',
    models: ['lumen-2', 'lumen-2-mini'].map((model_id) => ({ id: stableId(model_id), model_id })),
    allowed_task_modes: ['chat'],
    base_url: null,
    anthropic_workspace_id: null,
    trust_tier: 'standard',
    supports_priority_service_tier: false,
    service_tier: null,
    supports_vesk_gate: false,
  })
  const chosen = (model: string) => ({ provider_config_id: provider, model })
  // Assigned into the existing object, so whoever already holds data.models sees the choices too.
  Object.assign(data.models, {
    chat: chosen('lumen-2'),
    image: chosen('lumen-2'),
    small: chosen('lumen-2-mini'),
    review: chosen('lumen-2-mini'),
  })
  data.toolProviders.push(
    { app_key: 'exa', label: 'Exa', kind: 'search', url: 'https://search.northlight.example/mcp' },
    {
      app_key: 'pexels',
      label: 'Pexels',
      kind: 'images',
      url: 'https://images.northlight.example',
    },
  )
  data.workspaceApps.push({
    id: stableId('app stock'),
    app_key: 'stock-list',
    label: 'Stock list',
    url: 'https://stock.northlight.example/mcp',
    transport: 'streamable_http',
    auth_mode: 'api_key',
    kind: null,
    configured: true,
    enabled: true,
    auth_required: false,
    oauth_authorized_at: null,
    switched_off_by: [],
  })
  Object.assign(data.emailSetup, {
    api_key: 'stored',
    enabled: true,
    status: 'valid',
    last_validated_at: now,
  })
  for (const [key, content] of Object.entries(agentSeeds))
    data.agents.push(createAgent(content, key))
}

export function seedPins({ data }: World, { maria }: Team) {
  const path = 'company/Launch board.html'
  // The pin stores the id of the opened node as well as the path, so both must come from the same
  // document.
  const { node } = data.knowledge.open(path, maria)
  data.pins.push({
    id: stableId('pin launch board'),
    user_id: maria.id,
    document_id: node.id,
    path,
    title: 'Launch board',
    icon: 'layout-dashboard',
    position: 0,
  })
}
