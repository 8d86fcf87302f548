/*
 * Holds the roles a member can be given and turns a member into a readable label, looking for the
 * person by user id first and by email after that.
 */
import type { SelectOption } from '@renderer/kit/controls/Select'
import type { WorkspacePerson } from '@renderer/services/loomwell/access/workspacePeople'
import type { SpaceMember, SpaceRole } from '@renderer/services/loomwell/knowledge/spaces'

export const SPACE_ROLES: readonly SelectOption<SpaceRole>[] = [
  { value: 'reader', label: 'reader' },
  { value: 'writer', label: 'writer' },
  { value: 'admin', label: 'Manager' },
]

/**
 * Two missing or empty addresses do not count as the same, so a member without an email is never
 * matched to a person without one.
 */
export const isSameEmail = (one: string | null | undefined, other: string | null | undefined) =>
  Boolean(one) && one?.toLowerCase() === other?.toLowerCase()

/** Name and address, as far as anybody has told them. */
export function labelOfMember(
  { userId, email }: SpaceMember,
  known: ReadonlyMap<string, WorkspacePerson>,
): string {
  const person =
    known.get(userId) ?? [...known.values()].find((each) => isSameEmail(each.email, email))
  const address = email || person?.email || userId
  const name = person?.full_name?.trim()
  return name ? `${name} - ${address}` : address
}
