/*
 * Draws the authentication part of the application form: a list of four modes and, below it,
 * whatever the chosen mode needs. It holds no state of its own. Values come in through `form`, and
 * each edit goes out through `onChange` as a partial form that the owner merges. When the mode is
 * null no radio button is checked, and a hint stands where the fields would be.
 */
import type { ReactNode } from 'react'
import { FieldRow } from '@renderer/kit/settings/FieldRow'
import { SecretRow } from '@renderer/kit/settings/SecretRow'
import { SettingRow } from '@renderer/kit/settings/SettingRow'
import { SettingsGroup } from '@renderer/kit/settings/SettingsGroup'
import type { AppForm } from './appForm'
import { ChoiceList } from './ChoiceList'

/**
 * `as const` keeps the values as literals, so that ChoiceList infers their union and the chosen
 * value fits `authMode`. Null is not among them: once a mode is picked, this list offers no way
 * back to null.
 */
const MODES = [
  { value: 'bearer', title: 'Bearer token', detail: 'Sent as Authorization: Bearer …' },
  { value: 'header', title: 'API key header', detail: 'Sent as its own header.' },
  {
    value: 'oauth',
    title: 'OAuth',
    detail: 'Admin authorizes once from the app card; every user shares that grant.',
  },
  { value: 'none', title: 'No credential', detail: 'Open server — nothing to authenticate.' },
] as const

interface AuthenticationFieldsProps {
  form: AppForm
  /** The deployment has a credential. */
  isStored: boolean
  isSaving: boolean
  /** What becomes of it for a server that needs none. */
  children: ReactNode
  /**
   * Gets only the fields that changed, such as `{ headerName }`. The receiver has to keep the
   * others.
   */
  onChange(part: Partial<AppForm>): void
}

export function AuthenticationFields(props: AuthenticationFieldsProps) {
  const { form, isStored, isSaving, children, onChange } = props
  const { authMode } = form
  // Another choice sends `authMode` alone and clears neither `headerName` nor `apiKey`. A key
  // typed under "bearer" can therefore reappear under "header", while `credentialOf` ignores it
  // for "oauth" and "none".
  return (
    <SettingsGroup title="Authentication">
      <SettingRow
        label="How the server authenticates"
        help="Check the server's docs. A key sent under the wrong header looks installed here but fails every agent run with a 401."
        hasField
      >
        <ChoiceList
          label="How the server authenticates"
          options={MODES}
          value={authMode}
          waiting={isSaving}
          onChange={(next) => onChange({ authMode: next })}
        />
      </SettingRow>
      {authMode === null && (
        <p className="settings-empty">
          {isStored
            ? 'The stored credential stays as it is. To replace it, choose how the new one is sent.'
            : 'To add a credential, choose how it is sent.'}
        </p>
      )}
      {authMode === 'none' && children}
      {authMode === 'header' && (
        <FieldRow
          label="Header name"
          placeholder="x-api-key"
          spellCheck={false}
          readOnly={isSaving}
          value={form.headerName}
          onChange={(headerName) => onChange({ headerName })}
        />
      )}
      {(authMode === 'bearer' || authMode === 'header') && (
        <SecretRow
          label={authMode === 'bearer' ? 'Token' : 'API key'}
          help={`One shared credential for the whole Deployment, stored encrypted. Leave blank to ${isStored ? 'keep the current one' : 'add it later with “Edit”'}.`}
          placeholder={isStored ? 'Saved on server. Enter a new value to rotate it.' : undefined}
          readOnly={isSaving}
          value={form.apiKey}
          onChange={(apiKey) => onChange({ apiKey })}
        />
      )}
      {authMode === 'oauth' && (
        <p className="settings-empty app-form-note">
          <span>
            Nothing to enter here. Save this Workspace App, then click <b>Authenticate</b> on its
            card — the admin who authorizes it grants access for every user.
          </span>
        </p>
      )}
    </SettingsGroup>
  )
}
