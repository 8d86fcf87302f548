/*
 * Draws one shared application as a settings row with a switch. Flipping the switch sends the
 * wanted state to the deployment and puts the record that comes back into the shared list. The row
 * holds no state of its own: whether the switch is on comes from the app it is given.
 */
import { AppRow } from '@renderer/kit/settings/AppRow'
import { SavedToggle } from '@renderer/kit/settings/SavedToggle'
import type { WorkspaceApp } from '@renderer/services/loomwell/integrations/integrationRecords'
import { listShows, showRecord, useListSaving } from '@renderer/services/saving/useListSaving'
import type { Connections } from '../connectionsOf'
import type { RowPlace } from './useRows'

interface WorkspaceAppRowProps {
  connections: Connections
  app: WorkspaceApp
  place: RowPlace
}

/** An application that everybody shares, and that people may switch off for themselves. */
export function WorkspaceAppRow({ connections, app, place }: WorkspaceAppRowProps) {
  const { client, notices, workspaceApps } = connections
  // app_key only picks the logo here. Requests and comparisons go by blueprint_id, since app_key
  // may be empty, as appEntries allows for.
  const { blueprint_id, label, app_key, kind, enabled } = app
  const { save } = useListSaving(label, workspaceApps, notices)

  // The application is in the list whether it is on or off, so its presence proves nothing.
  // Switching off has arrived once the entry with this blueprint_id has enabled false.
  const toggle = (isOn: boolean) =>
    save(
      async () => {
        const next = await client.toggleWorkspaceApp(blueprint_id, isOn)
        showRecord(workspaceApps, next, (each) => each.blueprint_id)
      },
      {
        done: `${label} ${isOn ? 'enabled' : 'disabled'}.`,
        hasArrived: listShows(workspaceApps, (apps) =>
          apps.some((each) => each.blueprint_id === blueprint_id && each.enabled === isOn),
        ),
      },
    )

  return (
    <AppRow
      {...place}
      label={label}
      logoKey={app_key}
      description={
        kind === 'search'
          ? 'Search the live web for current information.'
          : 'Extra tools your admin installed for the workspace.'
      }
      actions={
        <SavedToggle
          checked={enabled}
          label={[`Enable ${label}`, `Disable ${label}`]}
          onSave={toggle}
        />
      }
    />
  )
}
