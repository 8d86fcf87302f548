/*
 * Sends an invitation's e-mail again or revokes the invitation, both through one saving, so they
 * share isSaving and the way outcomes are told. Each passes change() its request, a test for
 * whether the listed invitation has changed, and the words for success. The caller hears of the
 * new invitation only after the save has succeeded.
 */
import type { SaveOptions } from '@renderer/kit/lib/createSaving'
import { createAdminApi } from '@renderer/services/loomwell/admin/adminApi'
import type { AdminInvite } from '@renderer/services/loomwell/admin/adminRecords'
import { useDeploymentSaving } from '@renderer/services/saving/useDeploymentSaving'
import { useClient } from '../useClient'
import { deliveryOf, wordRetry } from './inviteTexts'

export interface InviteChanges {
  isSaving: boolean
  /** Has the e-mail sent again. Where the first one may have arrived, the person accepts that there are two. */
  retry(invite: AdminInvite, acceptsDuplicate?: boolean): Promise<boolean>
  revoke(invite: AdminInvite): Promise<boolean>
}

export function useInviteChanges(
  tell: SaveOptions['tell'],
  onChanged: (invite: AdminInvite) => void,
): InviteChanges {
  const api = useClient(createAdminApi)
  const { save, isSaving } = useDeploymentSaving('Invitations', { tell })

  /** After a lost answer the list tells whether the change has taken effect. */
  async function change(
    { id }: AdminInvite,
    write: () => Promise<AdminInvite>,
    isChanged: (invite: AdminInvite) => boolean,
    word: (invite: AdminInvite) => string,
  ) {
    // Set by the answer or, if that was lost, by the list. The words are a function because they
    // depend on which invitation ends up here.
    let changed: AdminInvite | undefined
    const isDone = await save(
      async () => {
        changed = await write()
      },
      {
        done: () => (changed ? word(changed) : ''),
        async hasArrived() {
          changed = (await api.listInvites()).find((each) => each.id === id && isChanged(each))
          return changed !== undefined
        },
      },
    )
    if (isDone && changed) onChanged(changed)
    return isDone
  }

  return {
    isSaving,
    // Arrival is judged by a delivery status that differs from the one passed in: "failed" turning
    // into "sent" counts, "failed" staying "failed" does not.
    retry: (invite, acceptsDuplicate) =>
      change(
        invite,
        () => api.retryInviteEmail(invite.id, acceptsDuplicate),
        (now) => deliveryOf(now) !== deliveryOf(invite),
        wordRetry,
      ),
    revoke: (invite) =>
      change(
        invite,
        () => api.revokeInvite(invite.id),
        ({ status }) => status !== 'pending',
        () => 'Invite revoked.',
      ),
  }
}
