/*
 * Shows one Role with its header and tabs, from the detail and the review that the caller
 * supplies. The header proposes a new name or a deletion through useProposal, at the revision of
 * the access profile. The tabs read and write the chosen tab in the shared place store, and their
 * edit buttons hand over to review.begin instead of changing the Role here. An error and a Role
 * are rendered independently, so a failed refresh can stand above a Role that is still held.
 */
import { counted } from '@shared/text/counted'
import { useState } from 'react'
import { useStore } from 'zustand'
import { Button } from '@renderer/kit/controls/Button'
import { type TabItem, Tabs } from '@renderer/kit/controls/Tabs'
import { LoadingRows } from '@renderer/kit/settings/ListRest'
import type { AccessRole } from '@renderer/services/loomwell/access/accessRecords'
import { formatLoomwellError } from '@renderer/services/loomwell/transport'
import { useAccessProfile } from '../../knownAccess'
import { RoleCapabilities } from '../capabilities/CapabilitiesPanel'
import { type RoleTab, useAccessPlaces } from '../places'
import { useProposal } from '../useProposal'
import { AccessError } from '../AccessError'
import { RoleMembersTab } from './RoleMembersTab'
import { RoleNameDialog } from './RoleNameDialog'
import { RoleOrigin } from './RoleOrigin'
import { RoleSpacesTab } from './RoleSpacesTab'
import type { RoleDetailState } from './useRoleDetail'
import type { RoleReview } from './useRoleReview'

interface RoleDetailProps {
  detail: RoleDetailState
  review: RoleReview
}

/** One Role: what it allows, the Spaces that it opens, and who has it. */
export function RoleDetail({ detail, review }: RoleDetailProps) {
  const { role, error, isLoading } = detail
  return (
    <div className="section-detail">
      {error && <AccessError error={formatLoomwellError(error)} onRefresh={detail.refresh} />}
      {isLoading && !role && <LoadingRows text="Loading Role…" />}
      {role && (
        <>
          <RoleHeader role={role} detail={detail} />
          {review.error && <AccessError error={review.error} onRefresh={review.clearError} />}
          <RoleTabs role={role} detail={detail} review={review} />
        </>
      )}
    </div>
  )
}

/**
 * The two actions share one useProposal, and so one error and one busy state: while either is
 * being prepared, both buttons wait. A fixed Role gets neither button.
 */
function RoleHeader({ role, detail }: Pick<RoleDetailProps, 'detail'> & { role: AccessRole }) {
  const { mayDefine, obstacle } = detail
  const { revision } = useAccessProfile()
  const { roles: place } = useAccessPlaces()
  const { propose, isPreparing, pressed, error, clearError } = useProposal()
  const [isNaming, setIsNaming] = useState(false)
  const { fixed, id, member_count, name } = role

  const rename = (newName: string) =>
    propose(async (changes) => {
      // The dialog closes after this has resolved. If it rejects, the next line is not reached, so
      // the dialog stays open with the typed name and shows the error itself.
      await changes.propose({ kind: 'role_update', role_id: id, name: newName }, revision)
      setIsNaming(false)
    })
  // The label 'delete' comes back as pressed, which puts the loading state on the delete button
  // and not on the one for renaming.
  const remove = () =>
    propose(
      (changes) =>
        changes.propose({ kind: 'role_delete', role_id: id }, revision, {
          // Once the deletion is applied, the selection and the pending edits are cleared
          // together; otherwise the place would still point to a Role that is gone and hold edits
          // for it.
          onApplied: () => place.setState({ roleId: null, edits: null }),
        }),
      'delete',
    )

  return (
    <>
      <header className="section-detail-header">
        <h2 title={name}>{name}</h2>
        <RoleOrigin {...role} />
        {typeof member_count === 'number' && <span>{counted(member_count, 'member')}</span>}
        {!fixed && (
          <div>
            <Button
              variant="ghost"
              disabled={obstacle}
              waiting={!mayDefine || isPreparing}
              onClick={() => {
                // The error is shared with deletion, so a failed deletion would otherwise appear
                // inside the newly opened name dialog.
                clearError()
                setIsNaming(true)
              }}
            >
              Rename
            </Button>
            <Button
              variant="ghost"
              loading={pressed === 'delete'}
              disabled={obstacle}
              waiting={!mayDefine || isPreparing}
              onClick={remove}
            >
              Delete Role
            </Button>
          </div>
        )}
      </header>
      {error && !isNaming && <AccessError error={error} onRefresh={clearError} />}
      {isNaming && (
        <RoleNameDialog
          name={name}
          isBusy={isPreparing}
          error={error}
          onClose={() => setIsNaming(false)}
          onReview={rename}
        />
      )}
    </>
  )
}

/**
 * The edit buttons depend on the tab that is really shown. Capabilities need the manage_roles
 * capability and a Role that is not fixed, and the button waits until the catalogue has entries.
 * Space access has no such condition here and leaves the limits to obstacle and mayDefine.
 */
function RoleTabs({ role, detail, review }: RoleDetailProps & { role: AccessRole }) {
  const { capabilities } = useAccessProfile()
  const { roles: place } = useAccessPlaces()
  const wanted = useStore(place, ({ tab }) => tab)
  const { completenessError, mayDefine, obstacle, readOnly } = detail
  // suppliesOwnAuthority decides where the readOnly text stands: above the content of the tab when
  // it is true, below it otherwise. The two conditions exclude each other, so the note does not
  // appear twice.
  const { seesCapabilities, suppliesOwnAuthority } = detail
  const tabs: TabItem<RoleTab>[] = [
    { value: 'spaces', label: 'Space access' },
    { value: 'members', label: 'Members' },
  ]
  // unshift puts Capabilities before the other two tabs.
  if (seesCapabilities) tabs.unshift({ value: 'capabilities', label: 'Capabilities' })
  // The stored tab may be one that this person cannot see. With 'capabilities' stored and
  // seesCapabilities false, 'spaces' is shown, but the store keeps the stored choice, so it takes
  // effect again once capabilities are visible.
  const tab = wanted === 'capabilities' && !seesCapabilities ? 'spaces' : wanted

  return (
    <Tabs
      label="Role details"
      items={tabs}
      value={tab}
      onChange={(next) => place.setState({ tab: next })}
      actions={
        <>
          {tab === 'capabilities' && capabilities.includes('manage_roles') && !role.fixed && (
            <Button
              disabled={obstacle}
              waiting={!mayDefine || !detail.catalogue?.length}
              onClick={() => review.begin('capabilities')}
            >
              Edit capabilities
            </Button>
          )}
          {tab === 'spaces' && (
            <Button
              disabled={obstacle}
              waiting={!mayDefine || review.isBusy}
              onClick={() => review.begin('spaces')}
            >
              Edit Space access
            </Button>
          )}
        </>
      }
    >
      {completenessError && !detail.error && (
        <AccessError error={formatLoomwellError(completenessError)} />
      )}
      {suppliesOwnAuthority && <p className="section-note">{readOnly}</p>}
      {tab === 'capabilities' &&
        (detail.catalogue ? (
          <RoleCapabilities catalogue={detail.catalogue} value={role.capabilities} />
        ) : (
          <LoadingRows text="Loading Role…" />
        ))}
      {tab === 'spaces' && <RoleSpacesTab role={role} detail={detail} review={review} />}
      {tab === 'members' && <RoleMembersTab role={role} detail={detail} />}
      {readOnly && !suppliesOwnAuthority && <p className="section-note">{readOnly}</p>}
    </Tabs>
  )
}
