/*
 * Puts the form for a new member and the list of members into one dialog for a Space. The search
 * and the changes are set up once here and handed down, so form and list share one busy state and
 * one place for errors, and people found by the search can also label the members. The Space
 * itself is a prop that the dialog never copies.
 */
import { Lock } from 'lucide-react'
import { usePeopleSearch } from '@renderer/features/documents'
import { AppModal } from '@renderer/kit/controls/AppModal'
import { Button } from '@renderer/kit/controls/Button'
import { FormMessage } from '@renderer/kit/controls/FormMessage'
import type { KnowledgeFolder } from '@renderer/services/loomwell/knowledge/spaces'
import type { Connection } from '@renderer/services/session/connection'
import type { SpacesTree } from '../tree/createSpacesTree'
import { MemberList } from './MemberList'
import { NewMember } from './NewMember'
import './SpaceMembersDialog.css'
import { rowOfSpace } from './spaceRow'
import { useMemberChanges } from './useMemberChanges'

interface SpaceMembersDialogProps {
  connection: Connection
  tree: SpacesTree
  space: KnowledgeFolder
  /**
   * Passed on to useMemberChanges. The rows are drawn from the space prop, so they follow a change
   * only when the parent passes the changed Space back in.
   */
  onChanged(space: KnowledgeFolder): void
  onClose(): void
}

/**
 * For a public Space, shown when found.isSearched holds; otherwise the text below takes its place.
 * A private Space shows neither.
 */
const DIRECTORY_HINT =
  'Access uses the strongest direct, Role-derived, or Public Everyone grant. These rows show direct assignments only.'
const OVERRIDES_HINT =
  'Public Spaces give every active user the selected Everyone role (Writer or Reader). People listed below are explicit role overrides; removing an override returns them to the current Everyone role.'

/** Who may use a Space, and as what. */
export function SpaceMembersDialog({
  connection,
  tree,
  space,
  onChanged,
  onClose,
}: SpaceMembersDialogProps) {
  const { search, state: found } = usePeopleSearch(connection)
  const changes = useMemberChanges(connection, tree, space, onChanged)
  // The form uses this same update under the control 'new'. It gives no value, as no row stands
  // for the new member yet.
  const { error, setError, isBusy, update } = changes
  const { id, name, audience, members } = space
  // The error of a change goes before that of the search. With both, the text is about the change,
  // yet the button to retry the search is still there, as it depends on found.error alone.
  const shownError = error || found.error

  // Unlike the dialog that creates a Space, this one can be closed while a change is under way.
  // The row of the Space is named as the place to which focus returns.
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
      {audience === 'deployment' && (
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
            <Button size="xs" waiting={found.isSearching} onClick={search.retry}>
              Retry people search
            </Button>
          )}
        </div>
      )}
      <MemberList space={space} changes={changes} known={found.known} />
    </AppModal>
  )
}
