import { appName } from '@renderer/services/loomwell/integrations/appBlueprints'
import type { AppBlueprint } from '@renderer/services/loomwell/integrations/integrationRecords'
import { listShows, showInList, useListSaving } from '@renderer/services/saving/useListSaving'
import type { Applications } from './applicationsOf'

/** Removes an application with its credential, for everybody. */
export function useAppRemoval({ apps, client, notices }: Applications, app: AppBlueprint) {
  const { save, isSaving } = useListSaving(app.label, apps, notices)

  async function remove(): Promise<boolean> {
    const isRemoved = await save(() => client.deleteAppBlueprint(appName(app)), {
      done: `Workspace App "${app.label}" removed.`,
      // After a lost answer the next attempt is refused: there is nothing to remove any more.
      isUnknown: () => true,
      hasArrived: listShows(apps, (rows) => !rows.some(({ id }) => id === app.id)),
    })
    if (isRemoved) showInList(apps, (rows) => rows.filter(({ id }) => id !== app.id))
    return isRemoved
  }
  return { remove, isSaving }
}
