import { Lock, X } from 'lucide-react'
import { useState } from 'react'
import { PersonRow, usePeopleSearch } from '@renderer/features/documents'
import { AppModal } from '@renderer/kit/controls/AppModal'
import { Button } from '@renderer/kit/controls/Button'
import { FormMessage } from '@renderer/kit/controls/FormMessage'
import { IconButton } from '@renderer/kit/controls/IconButton'
import { Select, type SelectOption } from '@renderer/kit/controls/Select'
import {
  createSpacesClient,
  type EveryoneRole,
  type KnowledgeFolder,
  type SpaceMember,
  type SpacesClient,
} from '@renderer/services/loomwell/knowledge/spaces'
import { formatLoomwellError } from '@renderer/services/loomwell/transport'
import type { Connection } from '@renderer/services/session/connection'
import { useCurrentUser } from '@renderer/services/session/currentUser'
import type { SpacesTree } from '../tree/createSpacesTree'
import { isSameEmail, labelOfMember, SPACE_ROLES } from './members'
import { NewMember } from './NewMember'
import { rowOfSpace } from './spaceRow'
import { changeSpace } from './spaceChanges'
import './SpaceMembersDialog.css'

interface SpaceMembersDialogProps {
  connection: Connection
  tree: SpacesTree
  space: KnowledgeFolder
  onChanged(space: KnowledgeFolder): void
  onClose(): void
}

const EVERYONE_ROLES: readonly SelectOption<EveryoneRole>[] = [
  { value: 'writer', label: 'Writer' },
  { value: 'reader', label: 'Reader' },
]

const DIRECTORY_HINT =
  'Access uses the strongest direct, Role-derived, or Public Everyone grant. These rows show direct assignments only.'
const OVERRIDES_HINT =
  'Public Spaces give every active user the selected Everyone role (Writer or Reader). People listed below are explicit role overrides; removing an override returns them to the current Everyone role.'

/** The control that is being changed, and what it shows until the deployment has answered. */
interface PendingChange {
  control: string
  value?: string
}

/** Who may use a Space, and as what. */
export function SpaceMembersDialog({
  connection,
  tree,
  space,
  onChanged,
  onClose,
}: SpaceMembersDialogProps) {
  const user = useCurrentUser()
  const { search, state: found } = usePeopleSearch(connection)
  const [error, setError] = useState('')
  const [pending, setPending] = useState<PendingChange | null>(null)
  const { id, name, audience, members } = space
  const isPublic = audience === 'deployment'
  const isBusy = pending !== null

  /** Whether the deployment has made the change. */
  async function change(next: PendingChange, send: () => Promise<KnowledgeFolder>) {
    setError('')
    setPending(next)
    try {
      onChanged(await send())
      return true
    } catch (failure) {
      setError(formatLoomwellError(failure))
      return false
    } finally {
      setPending(null)
    }
  }
  const update = (next: PendingChange, send: (client: SpacesClient) => Promise<KnowledgeFolder>) =>
    change(next, () => changeSpace(connection, tree, send))

  const remove = ({ userId }: SpaceMember) =>
    change({ control: userId }, async () => {
      await createSpacesClient(connection.transport).removeKnowledgeFolderMember(id, userId)
      tree.reloadSpaces()
      return { ...space, members: members.filter((member) => member.userId !== userId) }
    })

  const shown = <Value extends string>(control: string, stored: Value) =>
    pending?.control === control ? ((pending.value as Value | undefined) ?? stored) : stored
  const isOwn = ({ userId, email }: SpaceMember) =>
    userId === user?.id || isSameEmail(email, user?.email)
  const shownError = error || found.error

  return (
    <AppModal
      className="space-members"
      ariaLabel={`${name} members`}
      title={name}
      icon={<Lock />}
      description="Manage who can access this space."
      closeLabel="Close member menu"
      returnFocusRef={rowOfSpace(space)}
      closeOnBackdrop
      onClose={onClose}
    >
      {isPublic && (
        <p className="people-note">{found.isSearched ? DIRECTORY_HINT : OVERRIDES_HINT}</p>
      )}
      <NewMember
        members={members}
        search={search}
        found={found}
        isBusy={isBusy}
        onRefuse={setError}
        onAdd={(email, role) =>
          update({ control: 'new' }, (client) =>
            client.addKnowledgeFolderMemberByEmail(id, email, role),
          )
        }
      />
      {shownError && (
        <div className="space-members-error">
          <FormMessage role="alert">{shownError}</FormMessage>
          {found.error && (
            <Button size="xs" disabled={found.isSearching} onClick={search.retry}>
              Retry people search
            </Button>
          )}
        </div>
      )}
      <ul className="space-members-list" aria-label="Folder members">
        {isPublic && (
          <PersonRow label="Everyone">
            <Select
              appearance="plain"
              aria-label="Role for Everyone"
              options={EVERYONE_ROLES}
              value={shown('everyone', space.everyoneRole ?? 'reader')}
              disabled={isBusy}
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
          const address = email || userId
          const label = labelOfMember(member, found.known)
          if (isOwn(member)) {
            return (
              <PersonRow key={userId} label={label} isOwn>
                <span className="people-fixed">{role === 'admin' ? 'Manager' : role}</span>
              </PersonRow>
            )
          }
          return (
            <PersonRow key={userId} label={label}>
              <Select
                appearance="plain"
                aria-label={`Role for ${address}`}
                options={SPACE_ROLES}
                value={shown(userId, role)}
                disabled={isBusy}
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
                disabled={isBusy}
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
    </AppModal>
  )
}
