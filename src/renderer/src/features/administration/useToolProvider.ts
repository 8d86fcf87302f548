/*
 * Offers installing, switching and removing one provider, all through a single change function
 * that writes to the deployment, patches the shown record and says how to recognise the change in
 * the list.
 */
import { shallow } from 'zustand/shallow'
import { createAppBlueprintClient } from '@renderer/services/loomwell/integrations/appBlueprints'
import type { ToolProvider } from '@renderer/services/loomwell/integrations/integrationRecords'
import type { Notices } from '@renderer/services/saving/notices'
import { listShows, showRecord, useListSaving } from '@renderer/services/saving/useListSaving'
import type { Resource } from '@renderer/services/reading/useResource'
import { useClient } from './useClient'

/**
 * A removed provider keeps its row; only these flags are reset.
 */
const REMOVED = { installed: false, configured: false, enabled: false }

/** What administrators do with a service for searching the web or finding pictures. */
export function useToolProvider(
  providers: Resource<ToolProvider[]>,
  provider: ToolProvider,
  notices: Pick<Notices, 'tell'>,
) {
  const { app_key, label } = provider
  const client = useClient(createAppBlueprintClient)
  const { save, isSaving } = useListSaving(label, providers, notices)

  /** The deployment has done it: whatever is certain shows at once, and the rest is read again. */
  const show = (known: Partial<ToolProvider>) =>
    showRecord(providers, { ...provider, ...known }, (each) => each.app_key)

  function change(write: () => Promise<unknown>, known: Partial<ToolProvider>, done: string) {
    // Spreading known over the row alters nothing exactly when the row already holds those values,
    // so shallow is true only then. With { enabled: true }, a row with this app_key counts once it
    // is enabled, whatever its other fields say.
    const isDone = (each: ToolProvider) =>
      each.app_key === app_key && shallow(each, { ...each, ...known })
    return save(
      async () => {
        // Must come before show: if the write rejects, the list stays untouched and the error
        // reaches save.
        await write()
        show(known)
      },
      {
        done,
        // Treats the outcome of every failed write as uncertain, whatever the error was.
        isUnknown: () => true,
        hasArrived: listShows(providers, (rows) => rows.some(isDone)),
      },
    )
  }

  return {
    isSaving,
    show,
    install: () =>
      change(
        () => client.upsertAppBlueprint({ app_key }),
        { installed: true },
        `${label} installed. Add the shared API key to finish setup.`,
      ),
    toggle: (enabled: boolean) =>
      change(
        () => client.upsertAppBlueprint({ app_key, enabled }),
        { enabled },
        `${label} ${enabled ? 'enabled' : 'disabled'}.`,
      ),
    remove: () => change(() => client.deleteAppBlueprint(app_key), REMOVED, `${label} removed.`),
  }
}
