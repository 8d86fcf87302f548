import type { UsedSaving } from '@renderer/kit/lib/useSaving'
import { useDeploymentSaving } from '@renderer/services/useDeploymentSaving'
import type { ResourceActions } from '@renderer/services/useResource'
import type { Notices } from './notices'

/**
 * Saves something of one row, and tells the outcome where the section tells all of them. When it fails, the list is
 * read again: nobody knows what has become of a change whose answer was lost.
 */
export function useListSaving(
  subject: string,
  list: Pick<ResourceActions<unknown>, 'refresh'>,
  notices: Notices,
): Pick<UsedSaving, 'save' | 'isSaving'> {
  const { save, isSaving } = useDeploymentSaving(subject, { tell: notices.tell })
  return {
    isSaving,
    async save(write, options) {
      const isSaved = await save(write, options)
      if (!isSaved) await list.refresh()
      return isSaved
    },
  }
}
