/*
 * Loads the Microsoft app registration and lays out its status, a checklist, the form and the
 * dialog for clearing it. The resource and the notice are shared: form and dialog write their
 * results into the one and report through the other. Typed fields come from a hook that the form
 * uses as well, while the secret and the acknowledgement are the form's own state. Refresh
 * therefore empties the fields through the hook and remounts the form to drop the rest.
 */
import { useState } from 'react'
import { ConfirmDialog } from '@renderer/kit/controls/ConfirmDialog'
import { ListRest } from '@renderer/kit/settings/ListRest'
import { RefreshButton } from '@renderer/kit/settings/RefreshButton'
import { SettingsGroup } from '@renderer/kit/settings/SettingsGroup'
import { type Notice, SettingsNotice } from '@renderer/kit/settings/SettingsNotice'
import { SettingsWarning } from '@renderer/kit/settings/SettingsWarning'
import { createOAuthSetupClient } from '@renderer/services/loomwell/oauthSetup/oauthSetupClient'
import { formatLoomwellError } from '@renderer/services/loomwell/transport'
import { useListSaving } from '@renderer/services/saving/useListSaving'
import { useResource } from '@renderer/services/reading/useResource'
import { useClient } from '../useClient'
import { BackToApps } from './BackToApps'
import type { MicrosoftClientProps } from './clientProps'
import { EntraChecklist } from './EntraChecklist'
import { MicrosoftClientForm, useTypedFields } from './MicrosoftClientForm'

/** The one app registration with which the deployment introduces itself to Microsoft. */
export function MicrosoftClientPanel() {
  const api = useClient(createOAuthSetupClient)
  const stored = useResource(() => api.getMicrosoftOAuthSetup(), { remembered: 'microsoft client' })
  const [notice, tell] = useState<Notice | null>(null)
  const [isClearing, setIsClearing] = useState(false)
  // Only the setter is needed here; the form reads the values itself.
  const [, setTyped] = useTypedFields()
  // Used as the form's key. The number has no meaning beyond being different after each refresh.
  const [refreshes, setRefreshes] = useState(0)
  const setup = stored.data

  /** The way back to what is stored, from whatever was typed. */
  function refresh() {
    tell(null)
    setTyped({})
    // The new key makes React build a fresh form, which discards a typed secret and a ticked
    // acknowledgement. Emptying the typed fields alone would leave both behind.
    setRefreshes(refreshes + 1)
    // Not awaited: the form is reset at once and shows the setup already held until the new one
    // arrives.
    void stored.refresh()
  }

  return (
    <>
      <SettingsGroup
        isFirst
        back={<BackToApps />}
        title="Microsoft Entra ID"
        caption="Connect this Deployment to your Microsoft Entra ID app registration. It powers Microsoft sign-in, mail, calendar, OneDrive and SharePoint. There is no fallback configuration — these stay unavailable until the app registration is saved here."
        actions={
          <RefreshButton
            label="Refresh Microsoft Entra ID setup"
            isRefreshing={stored.refreshing && setup !== null}
            onRefresh={refresh}
          />
        }
      >
        {setup?.configured && setup.tenant_is_directory_id === false && (
          <SettingsWarning text="Microsoft sign-in is off until a Directory (tenant) ID is saved. Existing Microsoft connections keep working." />
        )}
        <ListRest
          isLoading={stored.loading}
          isAnswered={setup !== null}
          hasItems={setup !== null}
          error={stored.error && formatLoomwellError(stored.error)}
          texts={{ loading: 'Loading Microsoft Entra ID setup…', empty: '' }}
          onRetry={() => void stored.refresh()}
        />
      </SettingsGroup>
      {setup && (
        <>
          <EntraChecklist
            requiredPermissions={setup.required_permissions ?? []}
            adminConsentUrl={setup.admin_consent_url}
          />
          <MicrosoftClientForm
            key={refreshes}
            setup={setup}
            stored={stored}
            tell={tell}
            onClear={() => setIsClearing(true)}
          />
        </>
      )}
      {setup && isClearing && (
        <ClearDialog
          setup={setup}
          stored={stored}
          tell={tell}
          onClose={() => setIsClearing(false)}
        />
      )}
      <SettingsNotice notice={notice} />
    </>
  )
}

/**
 * Clears the stored registration after confirmation. It leaves the form's typed fields alone, so a
 * draft is still there when the dialog closes.
 */
function ClearDialog({ setup, stored, tell, onClose }: MicrosoftClientProps & { onClose(): void }) {
  const api = useClient(createOAuthSetupClient)
  const { save, isSaving } = useListSaving('Microsoft Entra ID', stored, { tell })

  async function clear() {
    const write = async () => {
      // Comes before the local replacement, so if the deployment refuses, the page goes on showing
      // the registration that is still stored.
      await api.clearMicrosoftOAuthSetup()
      // These two values are still displayed without a client: the form shows the redirect address
      // and the checklist lists the permissions. The other stored values, such as the client and
      // directory IDs, are dropped, so their fields turn empty unless something was typed.
      const { callback_uri, required_permissions } = setup
      stored.replace({ configured: false, source: 'unset', callback_uri, required_permissions })
      // Fetches the deployment's own account of the empty setup in the background. The success
      // message does not wait for it.
      void stored.refresh()
    }
    const done =
      'Microsoft Entra ID cleared — Microsoft is now unconfigured until new credentials are saved.'
    // The result is not examined, since the dialog closes after success and failure alike and the
    // outcome is told in the panel's notice.
    await save(write, { done })
    onClose()
  }
  return (
    <ConfirmDialog
      title="Clear the Microsoft Entra ID client?"
      confirmLabel="Clear configuration"
      danger
      busy={isSaving}
      onConfirm={() => void clear()}
      onClose={onClose}
    >
      There is no fallback configuration — Microsoft sign-in, mail, calendar, OneDrive and
      SharePoint will stop working for every user immediately, until an admin enters new credentials
      here.
    </ConfirmDialog>
  )
}
