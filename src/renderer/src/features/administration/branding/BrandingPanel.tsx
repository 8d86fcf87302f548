/*
 * Edits the deployment's display name and logo. BrandingPanel reads the saved branding and owns
 * the notice; BrandingForm holds just what was typed or chosen on top of it. A save sends the
 * differences, puts the server's answer in place of the read data through onSaved, and then has
 * the cached brandings renewed. The typed values are cleared after that, so that the fields fall
 * back to the fresh branding. Logo files are checked in LogoRow and arrive here as a file or an
 * error.
 */
import { type FormEvent, useId, useState } from 'react'
import { ListRest } from '@renderer/kit/settings/ListRest'
import { SaveButton } from '@renderer/kit/settings/SaveButton'
import { SettingRow } from '@renderer/kit/settings/SettingRow'
import { SettingsGroup } from '@renderer/kit/settings/SettingsGroup'
import { type Notice, SettingsNotice } from '@renderer/kit/settings/SettingsNotice'
import {
  type BrandingChange,
  createWorkspaceSettingsApi,
  type WorkspaceBranding,
} from '@renderer/services/loomwell/admin/workspaceSettings'
import { formatLoomwellError } from '@renderer/services/loomwell/transport'
import { usePlatform } from '@renderer/services/session/platform'
import { useDeploymentSaving } from '@renderer/services/saving/useDeploymentSaving'
import { useResource } from '@renderer/services/reading/useResource'
import { typedFields } from '../typedFields'
import { useClient } from '../useClient'
import { LogoRow } from './LogoRow'

/**
 * A field that is absent was not touched, which differs from a name that was emptied.
 */
const useTypedFields = typedFields<{ name: string; logo: File }>()

/** The name and the logo by which people know the deployment. */
export function BrandingPanel() {
  // The panel uses this client for reading; the form makes its own for writing, and the two meet
  // in branding.replace.
  const api = useClient(createWorkspaceSettingsApi)
  const branding = useResource(() => api.getBranding(), { remembered: 'branding' })
  const [notice, tell] = useState<Notice | null>(null)
  return (
    <SettingsGroup
      isFirst
      title="Branding"
      caption={
        'Set the display name and logo shown on the sign-in screen and Application Rail. Leave the name blank to restore the default "Loomwell".'
      }
    >
      {branding.data && (
        <BrandingForm branding={branding.data} tell={tell} onSaved={branding.replace} />
      )}
      <ListRest
        isLoading={branding.loading}
        isAnswered={branding.data !== null}
        hasItems={branding.data !== null}
        error={branding.error && formatLoomwellError(branding.error)}
        texts={{ loading: 'Loading branding…', empty: '' }}
        onRetry={() => void branding.refresh()}
      />
      <SettingsNotice notice={notice} />
    </SettingsGroup>
  )
}

interface BrandingFormProps {
  branding: WorkspaceBranding
  tell(notice: Notice | null): void
  /**
   * Expects the whole branding as the server answered it, not the change that was sent.
   */
  onSaved(branding: WorkspaceBranding): void
}

function BrandingForm({ branding, tell, onSaved }: BrandingFormProps) {
  const id = useId()
  const { bridge, brandings } = usePlatform()
  const api = useClient(createWorkspaceSettingsApi)
  const { save, isSaving } = useDeploymentSaving('Branding', { tell })
  const [typed, setTyped] = useTypedFields()
  /** Shown in place of the saved logo: under the same address the browser would go on showing the one before. */
  const [savedFile, setSavedFile] = useState<File | null>(null)
  // While this is set, submit does nothing, even if the name has changed; a new choice of file or
  // an edit of the name resets it.
  const [fileError, setFileError] = useState('')
  // The default applies to undefined alone, so an emptied field stays empty and does not jump back
  // to the saved name.
  const { name = branding.displayName, logo: file = null } = typed
  // Surrounding spaces are no change: with "Acme" saved, "Acme " leaves the button idle. An
  // emptied field is one, because a blank name restores the default.
  const isRenamed = typed.name !== undefined && name.trim() !== branding.displayName
  const isChanged = isRenamed || file !== null

  /** Sends only what this person has changed, so that nothing of a colleague is undone. */
  const send = (change: BrandingChange, done: string) =>
    save(
      async () => {
        // The answer replaces the branding before save resolves, so the form already has the new
        // values when submit clears the typed ones. If the request rejects, the two steps below
        // are skipped and the caches stay as they were.
        onSaved(await api.saveBranding(change))
        brandings.clearBrandingCache()
        // The bridge can be absent, and the refresh is then left out.
        bridge?.instances.refreshBranding()
      },
      { done },
    )

  async function submit(event: FormEvent) {
    event.preventDefault()
    // Pressing Enter in the name field submits the form too, so the conditions are tested here and
    // not just at the button.
    if (!isChanged || fileError) return
    // Spreading false or null adds no key. With a new name and no file the change is { displayName
    // }, and the logo is not mentioned at all.
    const change = { ...(isRenamed && { displayName: name }), ...(file && { logo: file }) }
    // After a failure the typed name and the chosen file remain, ready for another attempt.
    if (!(await send(change, 'Branding saved.'))) return
    setTyped({})
    // After saving a name alone, the file of an earlier save has to stay, as it still stands for
    // the current logo.
    if (file) setSavedFile(file)
  }
  async function removeLogo() {
    // An explicit null deletes the logo, whereas a missing key leaves it alone. The kept file goes
    // as well, or it could stand in for a later logo.
    if (await send({ logo: null }, 'Logo removed.')) setSavedFile(null)
  }

  return (
    <form onSubmit={(event) => void submit(event)}>
      <LogoRow
        file={file}
        saved={branding.logoUrl && (savedFile ?? branding.logoUrl)}
        error={fileError}
        isSaving={isSaving}
        onChoose={(chosen, error) => {
          // Builds on the latest state, because the check of the picture takes time and the name
          // may have been edited since the file was chosen.
          setTyped((now) => ({ ...now, logo: chosen ?? undefined }))
          setFileError(error)
        }}
        onRemove={removeLogo}
      />
      <SettingRow label="Display name" htmlFor={`${id}-name`} hasField>
        <input
          id={`${id}-name`}
          className="text-input text-input--md"
          placeholder="Loomwell"
          autoComplete="off"
          readOnly={isSaving}
          value={name}
          onChange={({ target }) => {
            setTyped({ ...typed, name: target.value })
            // Whoever goes on without another logo can save the name alone.
            setFileError('')
          }}
        />
      </SettingRow>
      <footer className="settings-actions">
        <SaveButton type="submit" isSaving={isSaving} isChanged={isChanged} problem={fileError}>
          {isSaving ? 'Saving…' : 'Save branding'}
        </SaveButton>
      </footer>
    </form>
  )
}
