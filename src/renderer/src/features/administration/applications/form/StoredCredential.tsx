/*
 * Warns that the stored credential outlives a save, and offers to remove the whole application.
 * The button only opens a dialog; confirming there closes it and starts the removal, and
 * `onRemoved` runs once that has succeeded.
 */
import { useState } from 'react'
import { Button } from '@renderer/kit/controls/Button'
import { RemovalDialog } from '@renderer/kit/settings/RemovalButton'
import { SettingsWarning } from '@renderer/kit/settings/SettingsWarning'
import type { AppBlueprint } from '@renderer/services/loomwell/integrations/integrationRecords'
import type { Applications } from '../applicationsOf'
import { useAppRemoval } from '../useAppRemoval'

interface StoredCredentialProps {
  applications: Applications
  app: AppBlueprint
  isSaving: boolean
  /**
   * Not called when the dialog is closed or the removal reports failure, so the owner may treat
   * the application as gone.
   */
  onRemoved(): void
}

/** For a server that needs no credential any more: deployments delete one only with its application. */
export function StoredCredential(props: StoredCredentialProps) {
  const { applications, app, isSaving, onRemoved } = props
  const removal = useAppRemoval(applications, app)
  const [isAsking, setIsAsking] = useState(false)

  // The dialog closes before the request starts, so progress shows on the button through
  // `removal.isSaving`. After a failed removal the warning is still there, and the button can ask
  // again.
  async function remove() {
    setIsAsking(false)
    if (await removal.remove()) onRemoved()
  }
  return (
    <SettingsWarning text="The stored credential stays in use, also after you save. It goes only with the app, which you can then install again without one.">
      <Button loading={removal.isSaving} waiting={isSaving} onClick={() => setIsAsking(true)}>
        Remove and install again
      </Button>
      {isAsking && (
        <RemovalDialog
          name={app.label}
          hasSecret
          onConfirm={() => void remove()}
          onClose={() => setIsAsking(false)}
        >
          Nobody on this Deployment can use {app.label} until you install it again, and everybody
          has to turn it on again.
        </RemovalDialog>
      )}
    </SettingsWarning>
  )
}
