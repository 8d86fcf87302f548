/*
 * Works out what a person may do with a knowledge node, from its place, its creator, the person's
 * role in the Space and the node's own rules. `accessTo` settles the cases in a fixed order and
 * returns at the first that applies; null means no access, which `atLeast` treats as too weak for
 * any level.
 */
import type { Person } from '../people.ts'
import {
  PERSONAL,
  rootOf,
  type KnowledgeNode,
  type Level,
  type Space,
  type SpaceRole,
} from './nodes.ts'

/**
 * Ordered from weakest to strongest, as is the next list; the comparisons rely on these positions.
 */
const STRENGTH: readonly Level[] = ['read_only', 'edit', 'full_control']
const SPACE_ROLES: readonly SpaceRole[] = ['reader', 'writer', 'admin']
const LEVEL_OF_ROLE: Record<SpaceRole, Level> = {
  reader: 'read_only',
  writer: 'edit',
  admin: 'full_control',
}

/** How somebody may see a node: by their own right, or because the whole company's knowledge is open to them. */
export interface Access {
  level: Level
  source: 'ordinary' | 'company_wide'
}

export const atLeast = (access: Access | null, level: Level): boolean =>
  access !== null && STRENGTH.indexOf(access.level) >= STRENGTH.indexOf(level)

/** The strongest of what a person has in a Space: directly, through a Role, or as everyone does. */
export function spaceRole(space: Space, userId: string): SpaceRole | null {
  const held = [...space.members, ...space.granted_by_roles]
    .filter(({ user_id }) => user_id === userId)
    .map(({ role }) => role)
  if (space.audience === 'deployment') held.push(space.everyone_role)
  // Searching from the end finds the strongest role: reader and writer together give writer.
  return SPACE_ROLES.findLast((role) => held.includes(role)) ?? null
}

export function accessTo(
  node: KnowledgeNode,
  user: Person,
  spaces: readonly Space[],
  companyWide: boolean,
): Access | null {
  if (rootOf(node.path) === PERSONAL) {
    return node.owner === user.id ? { level: 'full_control', source: 'ordinary' } : null
  }
  const space = spaces.find(({ code }) => code === rootOf(node.path))
  // A root that matches no Space gives everybody the role of writer.
  const role = space ? spaceRole(space, user.id) : 'writer'
  if (!role) return companyWide ? { level: 'read_only', source: 'company_wide' } : null

  if (node.creator.id === user.id || role === 'admin') {
    return { level: 'full_control', source: 'ordinary' }
  }
  const { defaultLevel, grants } = node.rules
  // The first matching grant wins, even over a stronger later one, and it may also lower: a writer
  // with a "read_only" grant may only read.
  const granted = grants.find(
    ({ subjectUserId, subjectRole }) => subjectUserId === user.id || subjectRole === role,
  )
  const standard = defaultLevel === 'inherit' ? LEVEL_OF_ROLE[role] : defaultLevel
  return { level: granted?.level ?? standard, source: 'ordinary' }
}
