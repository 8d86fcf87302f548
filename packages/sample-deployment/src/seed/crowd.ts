/*
 * Adds a bulk of spaces, people, roles and log entries to the lists already in the world. One call
 * builds them in a fixed order, because the roles point at the ids of the new spaces and people,
 * and the log entries name the new people as actors. Names, grants and times come from running
 * numbers and the clock, not from chance.
 */
import { DAY, isoTime, MINUTE } from '../clock.ts'
import type { Space } from '../data/knowledge/nodes.ts'
import type { Person } from '../data/people.ts'
import { stableId } from '../ids.ts'
import type { World } from '../world.ts'
import { SAMPLE_PASSWORD } from './people.ts'

const PEOPLE = 250
const ROLES = 60
const SPACES = 12
const EVENTS = 350

/**
 * Counts from 1, so numbers(3) gives 1, 2, 3.
 */
const numbers = (count: number) => Array.from({ length: count }, (_, index) => index + 1)
const FIRST = ['Ada', 'Bo', 'Chidi', 'Dana', 'Emil', 'Fatou', 'Goran', 'Hana', 'Ivo', 'Jin']
const LAST = ['Abel', 'Berg', 'Costa', 'Dahl', 'Endo', 'Fuchs', 'Ghali', 'Horn', 'Ito', 'Jovic']

/** What a large company has: lists of several pages. It is there only when somebody asks for it. */
export function inviteCrowd({ clock, data }: Pick<World, 'clock' | 'data'>) {
  const { access, knowledge, people } = data
  const administrator = people.find(({ role }) => role === 'super_admin')
  // The role Region 1 marks that the crowd is already there, so a second call adds nothing. The
  // super admin is needed as the first member of each new space.
  if (!administrator || access.roles.some(({ name }) => name === 'Region 1')) return
  const now = clock.now()

  const spaces = numbers(SPACES).map((number): Space => ({
    id: stableId(`space region ${number}`),
    name: `Region ${number}`,
    code: `region-${number}`,
    audience: 'members',
    everyone_role: 'reader',
    members: [{ user_id: administrator.id, role: 'admin' }],
    granted_by_roles: [],
  }))
  knowledge.spaces.push(...spaces)
  for (const { code } of spaces) {
    knowledge.create({ kind: 'folder', path: code }, administrator, { isQuiet: true })
  }

  const crowd = numbers(PEOPLE).map((number): Person => {
    const first = FIRST[number % FIRST.length]
    // The last name moves on after ten numbers, so 123 gives Dana Costa. Pairs repeat after 100
    // people, and the number in the address keeps it unique.
    const last = LAST[Math.floor(number / FIRST.length) % LAST.length]
    return {
      id: stableId(`person crowd ${number}`),
      email: `${first}.${last}.${number}@northlight.example`.toLowerCase(),
      password: SAMPLE_PASSWORD,
      full_name: `${first} ${last}`,
      role: 'member',
      is_active: number % 20 !== 0,
      created_at: isoTime(now - number * DAY),
      timezone: null,
      chat_suggestions_enabled: true,
    }
  })
  people.push(...crowd)

  for (const number of numbers(ROLES)) {
    // Role 1 opens all the regions. The others open one, picked by remainder: role 14 takes index
    // 2, which is Region 3, so the numbers of role and space differ.
    const granted = number === 1 ? spaces : spaces.slice(number % SPACES, (number % SPACES) + 1)
    access.roles.push({
      id: stableId(`role region ${number}`),
      name: `Region ${number}`,
      fixed: false,
      default_key: null,
      capabilities: number % 5 === 0 ? ['view_usage'] : [],
      spaces: Object.fromEntries(granted.map(({ id }) => [id, 'reader' as const])),
      managed_scope: [],
      members: crowd.slice(0, number === 1 ? 120 : 3).map(({ id }) => id),
    })
  }
  for (const number of numbers(EVENTS)) {
    access.log.push({
      id: stableId(`event crowd ${number}`),
      occurred_at: isoTime(now - 31 * DAY - number * MINUTE),
      event_name: number % 7 === 0 ? 'access.space.grant' : 'account.signed_in',
      outcome: number % 7 === 0 ? 'denied' : 'succeeded',
      actor_user_id: crowd[number % PEOPLE]?.id ?? null,
      target_id: null,
      revision: 0,
      metadata: { method: 'password' },
    })
  }
  access.changed(administrator, 'access.role_create')
}
