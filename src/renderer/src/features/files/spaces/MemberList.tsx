/*
 * Draws a row for everyone, if the Space is public, and one for each member, and sends off changes
 * of their roles. The saved roles come from the space, while changes says which value a control
 * shows and whether something is under way. A new choice goes to update together with the request
 * that saves it; the list keeps no state of its own. While isBusy holds, the controls of all rows
 * wait, so one change ends before the next begins.
 */
import { X } from 'lucide-react'
import { PersonRow } from '@renderer/features/documents'
import { choiceOf } from '@renderer/kit/controls/choiceOf'
import { IconButton } from '@renderer/kit/controls/IconButton'
import { Select, type SelectOption } from '@renderer/kit/controls/Select'
import type { WorkspacePerson } from '@renderer/services/loomwell/access/workspacePeople'
import type {
  EveryoneRole,
  KnowledgeFolder,
  SpaceMember,
} from '@renderer/services/loomwell/knowledge/spaces'
import { useCurrentUser } from '@renderer/services/session/currentUser'
import { isSameEmail, labelOfMember, SPACE_ROLES } from './members'
import type { MemberChanges } from './useMemberChanges'

/**
 * Everyone can only write or read; the role of admin is left to single members.
 */
const EVERYONE_ROLES: readonly SelectOption<EveryoneRole>[] = [
  { value: 'writer', label: 'Writer' },
  { value: 'reader', label: 'Reader' },
]

interface MemberListProps {
  space: KnowledgeFolder
  changes: MemberChanges
  /**
   * People found so far, from whom labelOfMember can take a label.
   */
  known: ReadonlyMap<string, WorkspacePerson>
}

/** Who may use a Space: everybody, if it is for them, then those who were added. */
export function MemberList({ space, changes, known }: MemberListProps) {
  // everyoneRole may be missing; the row for everyone then shows 'reader'.
  const { id, audience, everyoneRole, members } = space
  // Both shown and update are told which control is meant: 'everyone' or the userId of a member.
  // The two have to agree for a row to show its own change.
  const { isBusy, shown, update, remove } = changes
  const user = useCurrentUser()
  // In a public Space the members are exceptions to the role of everyone, hence the other wording
  // when there are none.
  const isPublic = audience === 'deployment'
  // Either the id or the address is enough, so a member listed under another id but with the
  // person's own address counts as them.
  const isOwn = ({ userId, email }: SpaceMember) =>
    userId === user?.id || isSameEmail(email, user?.email)
  return (
    <ul className="space-members-list" aria-label="Folder members">
      {isPublic && (
        <PersonRow label="Everyone">
          <Select
            appearance="plain"
            aria-label="Role for Everyone"
            options={EVERYONE_ROLES}
            value={shown('everyone', everyoneRole ?? 'reader')}
            waiting={isBusy}
            onChange={(role) =>
              void update({ control: 'everyone', value: role }, (client) =>
                client.updateKnowledgeFolderEveryone(id, role),
              )
            }
          />
        </PersonRow>
      )}
      {members.map((member) => {
        const { userId, email, role } = member
        // An empty address falls back to the id as well, so that the controls of the row never go
        // without a name.
        const address = email || userId
        const label = labelOfMember(member, known)
        // People get no controls for themselves, so they can neither lower their own role nor
        // remove themselves here. An admin reads "Manager"; other roles appear as they are stored.
        if (isOwn(member)) {
          return (
            <PersonRow key={userId} label={label} isOwn>
              <span className="people-fixed">{role === 'admin' ? 'Manager' : role}</span>
            </PersonRow>
          )
        }
        // A new role is sent with the userId, whereas remove is given the whole member and makes
        // its own request.
        return (
          <PersonRow key={userId} label={label}>
            <Select
              appearance="plain"
              aria-label={`Role for ${address}`}
              {...choiceOf(SPACE_ROLES, shown(userId, role))}
              waiting={isBusy}
              onChange={(value) =>
                void update({ control: userId, value }, (client) =>
                  client.updateKnowledgeFolderMember(id, userId, value),
                )
              }
            />
            <IconButton
              variant="borderless"
              size="xs"
              aria-label={`Remove ${address}`}
              title={`Remove ${address}`}
              waiting={isBusy}
              onClick={() => void remove(member)}
            >
              <X />
            </IconButton>
          </PersonRow>
        )
      })}
      {members.length === 0 && (
        <li className="people-note">
          {isPublic ? 'No explicit overrides yet.' : 'No members yet.'}
        </li>
      )}
    </ul>
  )
}
