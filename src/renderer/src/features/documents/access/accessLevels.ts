/*
 * Holds the levels that the access controls offer and the wording for people, roles and the
 * missing right to change them.
 */
import type {
  AccessLevel,
  DocumentGrant,
} from '@renderer/services/loomwell/knowledge/documentAccess'
import type { WorkspacePerson } from '@renderer/services/loomwell/access/workspacePeople'
import type { SelectOption } from '@renderer/kit/controls/Select'
import { plainWords } from '@renderer/kit/lib/plainWords'

export const LEVELS: readonly SelectOption<AccessLevel>[] = [
  { value: 'read_only', label: 'Read only' },
  { value: 'edit', label: 'Can edit' },
  { value: 'full_control', label: 'Full control' },
]

/**
 * Inherit exists only for the default; a single grant must name a real level.
 */
export const DEFAULT_LEVELS: readonly SelectOption<AccessLevel | 'inherit'>[] = [
  { value: 'inherit', label: 'Inherit Space access' },
  ...LEVELS,
]

type KnownPeople = ReadonlyMap<string, WorkspacePerson>

/** How the list calls somebody: as the workspace knows them, else as the rules do. */
export function labelOfPerson(
  userId: string | null | undefined,
  known: KnownPeople,
  fallback?: string | null,
): string {
  const person = known.get(userId ?? '')
  // Uses || rather than ??, so a blank name is passed over: a full_name of two spaces gives the
  // email.
  return person?.full_name?.trim() || person?.email || fallback || userId || 'Unknown user'
}

/**
 * A role grant without a role is worded as reader.
 */
export function labelOfGrant(grant: DocumentGrant, known: KnownPeople): string {
  const { subjectType, subjectRole, subjectUserId, actorLabel } = grant
  return subjectType === 'role'
    ? `${plainWords(subjectRole ?? 'reader')} (Space role)`
    : labelOfPerson(subjectUserId, known, actorLabel)
}

/**
 * Given to controls as their disabled value, so it doubles as the reason.
 */
export const NEEDS_FULL_CONTROL = 'Only people with full control can change this.'
