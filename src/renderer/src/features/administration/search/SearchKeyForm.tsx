/*
 * Takes a new shared key for one search provider and sends it to the deployment. The typed text
 * lives in local state only; a submit trims it, writes it through the client inside `save`, tells
 * the parent, and closes once `save` reports success. Closing by button, by Escape or after a save
 * takes the same path, which deals with focus before the parent removes the form.
 */
import { type FormEvent, type KeyboardEvent, useRef, useState } from 'react'
import { Button } from '@renderer/kit/controls/Button'
import { recoverFocus } from '@renderer/kit/controls/recoverFocus'
import { SecretField } from '@renderer/kit/controls/SecretField'
import type { Notice } from '@renderer/kit/settings/SettingsNotice'
import { createAppBlueprintClient } from '@renderer/services/loomwell/integrations/appBlueprints'
import type { ToolProvider } from '@renderer/services/loomwell/integrations/integrationRecords'
import { useDeploymentSaving } from '@renderer/services/saving/useDeploymentSaving'
import { useClient } from '../useClient'

interface SearchKeyFormProps {
  provider: ToolProvider
  tell(notice: Notice | null): void
  onSaved(): void
  onClose(): void
}

/** The key that everybody shares. What was typed is gone with the form. */
export function SearchKeyForm({ provider, tell, onSaved, onClose }: SearchKeyFormProps) {
  const { app_key, label, configured } = provider
  const client = useClient(createAppBlueprintClient)
  const [typed, setTyped] = useState('')
  const { save, isSaving } = useDeploymentSaving(label, { tell })
  const api_key = typed.trim()
  const form = useRef<HTMLFormElement>(null)
  // Read during the first render, before `autoFocus` moves focus into the field; any later it
  // would name the field itself instead of the control that opened the form.
  const [opener] = useState(() => document.activeElement)

  // Focus comes first: after `onClose` the parent drops the form, and `form.current` would be
  // empty.
  function close() {
    recoverFocus(opener, form.current)
    onClose()
  }

  async function submit(event: FormEvent) {
    event.preventDefault()
    // `api_key` is already trimmed, so a field of blanks counts as empty and sends nothing.
    if (!api_key) return
    const write = async () => {
      await client.setAppBlueprintKey(app_key, { api_key })
      // Reached only when the write has resolved; a rejected request skips it, and the provider
      // isn't shown as configured.
      onSaved()
    }
    const done = `Shared credential saved for ${label}.`
    // Without a success the form stays open with the typed key, ready for another try.
    if (await save(write, { done, secrets: [api_key] })) close()
  }
  /** The page stays open. */
  function cancelByEscape(event: KeyboardEvent) {
    if (event.key !== 'Escape') return
    event.preventDefault()
    // During a save Escape is swallowed but closes nothing, so the form is still there to show how
    // the request ends.
    if (!isSaving) close()
  }

  return (
    <form
      ref={form}
      className="search-key-form"
      onSubmit={(event) => void submit(event)}
      onKeyDown={cancelByEscape}
    >
      <SecretField
        autoFocus
        label="API key"
        placeholder={
          configured ? 'Saved on server. Enter a new key to rotate it.' : 'Paste the shared API key'
        }
        readOnly={isSaving}
        value={typed}
        onChange={({ target }) => setTyped(target.value)}
      />
      <Button
        type="submit"
        variant="primary"
        size="md"
        loading={isSaving}
        disabled={!api_key && 'Enter the API key first.'}
      >
        Save API key
      </Button>
      <Button size="md" waiting={isSaving} onClick={close}>
        Cancel
      </Button>
    </form>
  )
}
