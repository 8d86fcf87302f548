/*
 * Lists invitations, lets them be searched and opens the form for new ones. Two sources are
 * merged: the invites made here, from the inviting store of the connection, and the list read from
 * the deployment. The text being typed also lives in that store, so it can hold the form open by
 * itself. Retried or revoked invites are put back into the list in place, while sending from the
 * form causes a new read.
 */
import { useEffect, useMemo, useRef, useState } from 'react'
import { useStore } from 'zustand'
import { Button } from '@renderer/kit/controls/Button'
import { SearchField } from '@renderer/kit/controls/SearchField'
import type { SaveOptions } from '@renderer/kit/lib/createSaving'
import { ListRest } from '@renderer/kit/settings/ListRest'
import { createAdminApi } from '@renderer/services/loomwell/admin/adminApi'
import type { AdminInvite } from '@renderer/services/loomwell/admin/adminRecords'
import { formatLoomwellError } from '@renderer/services/loomwell/transport'
import { useResource } from '@renderer/services/reading/useResource'
import { useClient, useOwnConnection } from '../useClient'
import { invitingOf } from './createInviting'
import { InvitationRow } from './InvitationRow'
import './Invitations.css'
import { InviteForm } from './InviteForm'
import { useInviteChanges } from './useInviteChanges'

interface InvitationsProps {
  tell: NonNullable<SaveOptions['tell']>
}

/** Who was invited, and the form that invites more. */
export function Invitations({ tell }: InvitationsProps) {
  const inviting = invitingOf(useOwnConnection())
  const api = useClient(createAdminApi)
  const { text, invited } = useStore(inviting.store)
  const list = useResource(() => api.listInvites(), { remembered: 'invitations' })
  const invites = useMemo(() => newestFirst(invited, list.data ?? []), [invited, list.data])
  const changes = useInviteChanges(tell, (invite) =>
    list.replace(withChanged(list.data ?? [], invite)),
  )
  // The Invite button is not rendered while the form is open, so this is null then. That is why
  // the form gets a function that looks it up later, not the element.
  const opener = useRef<HTMLButtonElement>(null)
  const [query, setQuery] = useState('')
  const [isOpened, setIsOpened] = useState(false)
  // What `attend` returns serves as the effect's cleanup, so it runs on unmount and before
  // attending again with another `tell`.
  useEffect(() => inviting.attend(tell), [inviting, tell])

  const words = query.trim().toLowerCase()
  // A blank query matches every address, because each string includes the empty one.
  const shown = invites.filter((invite) => invite.invited_email.toLowerCase().includes(words))
  // True only after an answer. While the list is loading or has failed, the search tools stay and
  // the form is not forced open.
  const hasNone = list.data !== null && invites.length === 0
  // Text left in the store reopens the form without a click, and `isOpened` stays false then, so
  // the form does not take the focus. With no invites at all the form is shown from the start. An
  // undefined `text` keeps it closed in all cases.
  const isFormOpen = text !== undefined && (isOpened || text.trim() !== '' || hasNone)

  return (
    <>
      {!hasNone && (
        <div className="settings-list-tools">
          <SearchField label="Search invitations" value={query} onChange={setQuery} />
          {!isFormOpen && (
            <Button ref={opener} size="md" onClick={() => setIsOpened(true)}>
              Invite
            </Button>
          )}
        </div>
      )}
      {isFormOpen && (
        <InviteForm
          inviting={inviting}
          takesFocus={isOpened}
          mayCancel={invites.length > 0}
          onInvited={() => void list.refresh()}
          onClose={() => setIsOpened(false)}
          findOpener={() => opener.current}
        />
      )}
      <ul className="settings-rows" aria-label="Invitation list">
        {shown.map((invite) => (
          <InvitationRow
            key={invite.id}
            invite={invite}
            isNew={invited.some(({ id }) => id === invite.id)}
            {...changes}
          />
        ))}
      </ul>
      <ListRest
        isLoading={list.loading}
        isAnswered={list.data !== null}
        hasItems={shown.length > 0}
        error={list.error && formatLoomwellError(list.error)}
        texts={{
          loading: 'Loading invites…',
          empty: words ? 'No invitations match.' : 'No invites yet.',
        }}
        onRetry={() => void list.refresh()}
      />
    </>
  )
}

/** A row stays where it is: whoever revokes several would lose their place. */
function withChanged(listed: readonly AdminInvite[], invite: AdminInvite): AdminInvite[] {
  // With [A, B, C] listed, a changed B gives [A, B', C]; an invite that is not listed goes to the
  // front.
  const isSame = ({ id }: AdminInvite) => id === invite.id
  return listed.some(isSame)
    ? listed.map((each) => (isSame(each) ? invite : each))
    : [invite, ...listed]
}

/** Those who were invited here stand first, as the deployment knows them now. */
function newestFirst(invited: readonly AdminInvite[], listed: readonly AdminInvite[]) {
  // The deployment's record wins over the local copy, which fills in until the list contains the
  // invite. With [C, D] invited here and [A, B, C] listed, the result is the listed C, the local
  // D, then A and B. Filtering by id keeps C from appearing twice.
  const listedById = new Map(listed.map((invite) => [invite.id, invite]))
  const first = new Map(invited.map((each) => [each.id, listedById.get(each.id) ?? each]))
  return [...first.values(), ...listed.filter(({ id }) => !first.has(id))]
}
