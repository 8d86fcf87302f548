import type { Saving } from '@renderer/kit/lib/createSaving'
import type { UsedSaving } from '@renderer/kit/lib/useSaving'
import type { Notices } from './notices'
import { useDeploymentSaving } from './useDeploymentSaving'
import type { Resource, ResourceActions } from '../reading/useResource'

/**
 * Saves something of one row, and tells the outcome where the section tells all of them. When it fails, the list is
 * read again: nobody knows what has become of a change whose answer was lost.
 */
export function useListSaving(
  subject: string,
  list: Pick<ResourceActions<unknown>, 'refresh'>,
  notices: Pick<Notices, 'tell'> & Partial<Notices>,
  /** As for `useSaving`. */
  saving?: Saving,
): Pick<UsedSaving, 'save' | 'isSaving'> {
  const { save, isSaving } = useDeploymentSaving(
    subject,
    {
      tell: (outcome) => notices.tell(outcome, subject),
      // A row may go with what it did, while people still look at its section.
      tellsEverywhere: notices.attend !== undefined,
    },
    saving,
  )
  return {
    isSaving,
    async save(write, options) {
      const isSaved = await save(write, options)
      if (!isSaved) await list.refresh()
      return isSaved
    },
  }
}

/**
 * For `hasArrived`: reads the list again, and looks there whether a change has taken effect.
 *
 *     save(remove, { hasArrived: listShows(servers, (rows) => !rows.some((row) => row.id === id)) })
 */
export const listShows =
  <Data>(
    { refresh, store }: Pick<Resource<Data>, 'refresh' | 'store'>,
    isDone: (data: Data) => boolean,
  ) =>
  async (): Promise<boolean> => {
    await refresh()
    const { data, error } = store.getState()
    return data !== null && !error && isDone(data)
  }

/** Shows a change that the deployment has just confirmed, and reads the list again: older answers count no more. */
export function showInList<Row>(
  list: Resource<Row[]>,
  change: (rows: readonly Row[]) => Row[],
): void {
  const { data } = list.store.getState()
  if (data) list.replace(change(data))
  void list.refresh()
}

/** The same for a record: in the place of the one with the same name, or as the first. */
export const showRecord = <Row>(
  list: Resource<Row[]>,
  record: Row,
  nameOf: (row: Row) => string,
): void =>
  showInList(list, (rows) => {
    const isSame = (row: Row) => nameOf(row) === nameOf(record)
    return rows.some(isSame) ? rows.map((row) => (isSame(row) ? record : row)) : [record, ...rows]
  })
