/*
 * Connects the general capabilities editor to one Role and its pending edits. The value shown is
 * the draft where there is one and otherwise the saved capabilities, which are also passed as the
 * committed state to compare with. A change is captured into the edits of the shared place store,
 * while cancelling and proposing go through the review.
 */
import type { AccessRole } from '@renderer/services/loomwell/access/accessRecords'
import { useAccessProfile } from '../../knownAccess'
import { CapabilitiesEditor } from '../capabilities/CapabilitiesPanel'
import { useAccessPlaces } from '../places'
import { captureCapabilities, hasEdits, type RoleEdits } from './roleEdits'
import { RoleEditsNotice } from './RoleEditsNotice'
import type { RoleReview } from './useRoleReview'
import type { RoleDetailState } from './useRoleDetail'

interface RoleCapabilitiesEditorProps {
  detail: RoleDetailState
  role: AccessRole
  edits: RoleEdits
  review: RoleReview
}

export function RoleCapabilitiesEditor(props: RoleCapabilitiesEditorProps) {
  const { detail, role, edits, review } = props
  const { capabilities } = useAccessProfile()
  const { roles: place } = useAccessPlaces()
  // Both conditions are needed: with either one missing, grantable is an empty list. Otherwise it
  // holds the person's own capabilities, so what they lack is not offered as grantable.
  const isAllowed = detail.mayDefine && capabilities.includes('manage_roles')
  return (
    <CapabilitiesEditor
      catalogue={detail.catalogue ?? []}
      value={detail.draft?.capabilities ?? role.capabilities}
      committed={role.capabilities}
      roleName={role.name}
      grantable={isAllowed ? capabilities : []}
      hasChanges={hasEdits(edits)}
      isBusy={review.isBusy}
      obstacle={review.obstacle}
      onChange={(value) => place.setState({ edits: captureCapabilities(edits, role, value) })}
      onCancel={review.discard}
      onReview={review.propose}
    >
      <RoleEditsNotice {...review} />
    </CapabilitiesEditor>
  )
}
