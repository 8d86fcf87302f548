/*
 * Draws the administration row for Blueprints: its status, and either an install button or the
 * switch, key button and removal. Status and loading error come from one store. Switching and
 * removing both run through `change`, which saves, puts the new status into that store and then
 * announces it. Entering a key is left to the owner of the row.
 */
import { KeyRound } from 'lucide-react'
import { useStore } from 'zustand'
import { Button } from '@renderer/kit/controls/Button'
import { IconButton } from '@renderer/kit/controls/IconButton'
import { AppRow, AppStatus } from '@renderer/kit/settings/AppRow'
import { RemovalButton } from '@renderer/kit/settings/RemovalButton'
import { SavedToggle } from '@renderer/kit/settings/SavedToggle'
import {
  announceBlueprintsChange,
  type BlueprintAdminStatus,
} from '@renderer/services/loomwell/blueprints/blueprintStatus'
import { isNotOffered } from '@renderer/services/loomwell/transport'
import { wordDeploymentFailure } from '@renderer/services/saving/useDeploymentSaving'
import { listShows, useListSaving } from '@renderer/services/saving/useListSaving'
import type { Applications } from '../applicationsOf'

/**
 * The missing feature is asked about first, because it has a wording of its own; any other failure
 * gets the general one.
 */
export const wordBlueprintsFailure = (cause: unknown): string =>
  isNotOffered(cause)
    ? 'Blueprints are not available on this Deployment.'
    : wordDeploymentFailure(cause)

interface BlueprintsRowProps {
  applications: Applications
  /**
   * Serves both the first installation and a later key, so the owner cannot tell from the call
   * which button was pressed.
   */
  onRequestKey(): void
}

/** The repository from which people install templates. It has no personal switch. */
export function BlueprintsRow({ applications, onRequestKey }: BlueprintsRowProps) {
  const { blueprints, blueprintsAdmin, notices } = applications
  // `status` is null until one has been loaded, and can be null beside an error.
  const { data: status, error } = useStore(blueprints.store)
  const { save, isSaving } = useListSaving('Blueprints', blueprints, notices)
  const isUnavailable = isNotOffered(error)
  // Held in a constant, this also tells TypeScript that `status` is not null where the actions
  // read `status.enabled`. A deployment that does not offer Blueprints gets no controls, even if
  // an earlier status said installed.
  const isManageable = status?.installed === true && !isUnavailable

  // `write` returns the status after the change, and `isDone` recognises that change in a status.
  // The announcement follows only a save that succeeded, when the store already holds the new
  // status.
  async function change(
    write: () => Promise<BlueprintAdminStatus>,
    isDone: (status: BlueprintAdminStatus) => boolean,
    done: string,
  ) {
    const hasArrived = listShows(blueprints, isDone)
    const options = { done, failure: wordBlueprintsFailure, hasArrived }
    if (await save(async () => blueprints.replace(await write()), options))
      announceBlueprintsChange()
  }
  // Comparing with the wanted value lets one test serve both directions: switching off is done
  // when `enabled` is false.
  const toggle = (enabled: boolean) =>
    change(
      () => blueprintsAdmin.setEnabled(enabled),
      (now) => now.enabled === enabled,
      enabled ? 'Blueprints enabled.' : 'Blueprints disabled.',
    )
  const remove = () =>
    change(
      async () => {
        // Awaited first, so that a failed removal throws and leaves the shown status as it was.
        await blueprintsAdmin.remove()
        // The status is written out here instead of being read again: after a removal nothing is
        // installed, configured or enabled.
        return { installed: false, configured: false, enabled: false }
      },
      (now) => !now.installed,
      'Blueprints removed.',
    )

  // Install waits while a save runs or the status is still unknown. If Blueprints are known to be
  // unavailable, a null status no longer holds the button back.
  return (
    <AppRow
      aria-label="Loomwell Blueprints Workspace App"
      label="Loomwell Blueprints"
      letter="B"
      status={<BlueprintsStatus status={status} isUnavailable={isUnavailable} />}
      description="Curated templates from the configured Blueprint Repository. This capability is shared across the Deployment and has no personal toggle."
      actions={
        isManageable ? (
          <>
            <SavedToggle
              checked={status.enabled}
              label={['Enable Blueprints', 'Disable Blueprints']}
              onSave={toggle}
            />
            <KeyButton isReplaced={status.configured} onClick={onRequestKey} />
            <RemovalButton name="Blueprints" hasSecret={status.configured} onRemove={remove}>
              Nobody on this Deployment can install templates any more.
            </RemovalButton>
          </>
        ) : (
          <Button
            aria-label="Install Blueprints"
            waiting={isSaving || (status === null && !isUnavailable)}
            onClick={onRequestKey}
          >
            Install
          </Button>
        )
      }
    />
  )
}

/**
 * The button shows just an icon, so the same text serves screen readers and the tooltip. It says
 * "Replace" when a key is already configured.
 */
function KeyButton({ isReplaced, onClick }: { isReplaced: boolean; onClick(): void }) {
  const label = `${isReplaced ? 'Replace' : 'Add'} Blueprints Customer API key`
  return (
    <IconButton variant="borderless" aria-label={label} title={label} onClick={onClick}>
      <KeyRound />
    </IconButton>
  )
}

interface BlueprintsStatusProps {
  status: BlueprintAdminStatus | null
  isUnavailable: boolean
}

/**
 * The order of the checks decides what is shown. Unavailable wins over any status still held, and
 * null has to be ruled out before fields are read. After that the first missing step counts:
 * installed and enabled but not configured gives "Key required", not "Ready".
 */
function BlueprintsStatus({ status, isUnavailable }: BlueprintsStatusProps) {
  if (isUnavailable)
    return (
      <AppStatus tone="caution" detail="Blueprints are not available on this Deployment.">
        Unavailable
      </AppStatus>
    )
  if (!status)
    return <AppStatus detail="Checking Blueprints capability state.">Checking…</AppStatus>
  if (!status.installed)
    return (
      <AppStatus tone="caution" detail="Install Blueprints with a Customer API key.">
        Not installed
      </AppStatus>
    )
  if (!status.configured)
    return (
      <AppStatus tone="caution" detail="Add a Customer API key before Blueprints can be used.">
        Key required
      </AppStatus>
    )
  return status.enabled ? (
    <AppStatus
      tone="good"
      detail="Blueprints is installed, configured, and enabled Deployment-wide."
    >
      Ready
    </AppStatus>
  ) : (
    <AppStatus detail="Blueprints is installed and configured, but disabled Deployment-wide.">
      Disabled
    </AppStatus>
  )
}
