/*
 * Saves or removes the admin DSN for error reporting. Each render derives the pending change from
 * the typed text, the removal box and the stored settings, and that same change decides whether
 * saving is possible and what is sent. The answer goes to the parent through `onSaved` and also
 * picks the success message, depending on whether a restart is needed. After a failure the parent
 * is asked to read the settings again.
 */
import { type FormEvent, useState } from 'react'
import { CheckBox } from '@renderer/kit/controls/CheckBox'
import { SaveButton } from '@renderer/kit/settings/SaveButton'
import { SecretRow } from '@renderer/kit/settings/SecretRow'
import { SettingRow } from '@renderer/kit/settings/SettingRow'
import { SettingsGroup } from '@renderer/kit/settings/SettingsGroup'
import type { Notice } from '@renderer/kit/settings/SettingsNotice'
import {
  createWorkspaceSettingsApi,
  type ErrorReporting,
  type ErrorReportingChange,
} from '@renderer/services/loomwell/admin/workspaceSettings'
import { isRefusal } from '@renderer/services/loomwell/transport'
import {
  useDeploymentSaving,
  wordDeploymentFailure,
} from '@renderer/services/saving/useDeploymentSaving'
import { useClient } from '../useClient'

const EXAMPLE = 'https://public-key@errors.example.com/1'

/**
 * A refusal gets a hint at what to check; other failures keep the common wording.
 */
const wordFailure = (cause: unknown) =>
  isRefusal(cause)
    ? 'Could not save. Check the DSN, your permissions and the Deployment encryption configuration.'
    : wordDeploymentFailure(cause)

interface DestinationFormProps {
  settings: ErrorReporting
  tell(notice: Notice | null): void
  onSaved(settings: ErrorReporting): void
  /** It may have been saved all the same. */
  onFailed(): void
}

/** The address that holds for all processes, in place of those in their environments. */
export function DestinationForm({ settings, tell, onSaved, onFailed }: DestinationFormProps) {
  const api = useClient(createWorkspaceSettingsApi)
  const [typed, setTyped] = useState('')
  const [removes, setRemoves] = useState(false)
  const { save, isSaving } = useDeploymentSaving('Error reporting', {
    failure: wordFailure,
    secrets: [typed],
    tell,
  })
  const { has_admin_dsn: hasStored = false, mode } = settings
  const change = changeOf(typed.trim(), removes, hasStored)
  // A null `dsn` counts as a change, since it stands for removal; undefined means the stored one
  // is left alone. The mode is compared too: with mode 'disabled', nothing stored and nothing
  // typed, the change is { mode: 'environment' }, so the form can be saved with an empty field.
  const isChanged = change.dsn !== undefined || mode !== change.mode

  async function submit(event: FormEvent) {
    event.preventDefault()
    if (!isChanged) return
    // Filled in by `write` and read by `done`. That is why `done` is a function: a plain string
    // would be built before the deployment has answered.
    let needsRestart = false
    const write = async () => {
      const saved = await api.saveErrorReporting(change)
      needsRestart = saved.restart_required ?? false
      onSaved(saved)
    }
    const done = () =>
      needsRestart
        ? 'Saved. Restart Hollin API, Huey and queue workers to apply this configuration.'
        : 'Saved. Running processes pick up changes automatically, usually within a few seconds.'
    const isDone = await save(write, { done })
    // Cleared whatever the outcome, so the DSN does not linger in the field; after a failure it
    // has to be entered again.
    setTyped('')
    // Needed after a removal: without a stored DSN the box is no longer rendered, and a leftover
    // tick would keep the text field disabled with no way to undo it. After a failure the tick
    // stays for another try.
    if (isDone) setRemoves(false)
    else onFailed()
  }

  return (
    <SettingsGroup
      title="Admin destination"
      caption="Save a DSN to override the environment for all Hollin processes. Remove it to return to each process’s environment configuration."
    >
      <form onSubmit={(event) => void submit(event)}>
        <SecretRow
          label={hasStored ? 'Replace admin DSN' : 'Admin DSN'}
          help="Encrypted at rest. Your saved DSN is never displayed again."
          placeholder={hasStored ? 'Leave blank to keep the saved DSN' : EXAMPLE}
          disabled={removes}
          readOnly={isSaving}
          value={typed}
          onChange={setTyped}
        />
        {hasStored && (
          <SettingRow
            label={
              <CheckBox checked={removes} waiting={isSaving} onChange={setRemoves}>
                Remove saved admin DSN
              </CheckBox>
            }
            help="Falls back to the environment. If no environment DSN exists, reporting is unconfigured."
          />
        )}
        <footer className="settings-actions">
          <span className="settings-row-note">Privacy-filtered errors only</span>
          <SaveButton type="submit" isSaving={isSaving} isChanged={isChanged}>
            Save configuration
          </SaveButton>
        </footer>
      </form>
    </SettingsGroup>
  )
}

/**
 * Removal wins over typed text, which matches the field being disabled while the box is ticked.
 * Without either, `dsn` is left out so that the stored one is kept: ('', false, true) gives {
 * mode: 'admin' }, while ('', true, true) gives { mode: 'environment', dsn: null }.
 */
function changeOf(dsn: string, removes: boolean, hasStored: boolean): ErrorReportingChange {
  if (removes) return { mode: 'environment', dsn: null }
  if (dsn) return { mode: 'admin', dsn }
  return { mode: hasStored ? 'admin' : 'environment' }
}
