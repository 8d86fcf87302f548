/*
 * Draws the inputs for a provider credential and the choice of authentication method, in one form
 * for settings rows and one for a dialog. The credential kind decides which fields there are;
 * inputsOf turns them into common input props, and a kind without fields gets a note instead.
 * Nothing is stored here: values come from the draft, and changes go back through onChange.
 */
import { useId } from 'react'
import { SecretField } from '@renderer/kit/controls/SecretField'
import { Select } from '@renderer/kit/controls/Select'
import { TextField } from '@renderer/kit/controls/TextField'
import { FieldRow } from '@renderer/kit/settings/FieldRow'
import { SecretRow } from '@renderer/kit/settings/SecretRow'
import { SettingRow } from '@renderer/kit/settings/SettingRow'
import {
  AUTH_METHODS,
  type AuthMethod,
  type CredentialDraft,
  credentialFields,
  type CredentialKind,
} from './credential'

interface CredentialProps {
  kind: CredentialKind
  draft: CredentialDraft
  /** One is stored, which this one replaces. */
  isStored?: boolean
  isSaving: boolean
  /**
   * Gets just the field that was edited, as in { [name]: value }, so the owner has to merge it
   * into the draft and not replace the draft with it.
   */
  onChange(change: Partial<CredentialDraft>): void
}

const NO_FIELDS = 'Uses the instance role or default AWS credential chain. No secret is stored.'

/**
 * Both layouts share this, so labels, placeholders and locking cannot drift apart. With a stored
 * credential a secret field asks for a replacement, while a field that is not secret keeps its own
 * placeholder.
 */
const inputsOf = ({ kind, draft, isStored, isSaving }: Omit<CredentialProps, 'onChange'>) =>
  credentialFields(kind).map(({ name, label, placeholder, isSecret = false }) => ({
    name,
    isSecret,
    input: {
      label,
      placeholder: isSecret && isStored ? 'Stored on server. Enter a replacement.' : placeholder,
      spellCheck: false,
      readOnly: isSaving,
      value: draft[name],
    },
  }))

/** What the provider wants to know of the deployment, among the rows of a form. */
export function CredentialRows({ onChange, ...credential }: CredentialProps) {
  const inputs = inputsOf(credential)
  if (inputs.length === 0) return <p className="ai-provider-note">{NO_FIELDS}</p>
  return inputs.map(({ name, isSecret, input }) => {
    // The row components hand over the value itself, unlike the dialog fields below, which hand
    // over the input event.
    const Row = isSecret ? SecretRow : FieldRow
    return <Row key={name} {...input} onChange={(value) => onChange({ [name]: value })} />
  })
}

/** The same in a dialog. */
export function CredentialFields({ onChange, ...credential }: CredentialProps) {
  const inputs = inputsOf(credential)
  if (inputs.length === 0) return <p className="ai-provider-note">{NO_FIELDS}</p>
  // The index is there for the focus: the first field takes it when the dialog opens.
  return inputs.map(({ name, isSecret, input }, index) => {
    const Field = isSecret ? SecretField : TextField
    return (
      <Field
        key={name}
        autoComplete="off"
        {...input}
        autoFocus={index === 0}
        onChange={({ target }) => onChange({ [name]: target.value })}
      />
    )
  })
}

interface AuthMethodProps {
  method: AuthMethod
  isSaving: boolean
  onChange(method: AuthMethod): void
}

/** How the deployment proves to a cloud that it may use it. */
function AuthMethodSelect({ id, method, isSaving, onChange }: AuthMethodProps & { id: string }) {
  return (
    <Select id={id} value={method} options={AUTH_METHODS} waiting={isSaving} onChange={onChange} />
  )
}

export function AuthMethodRow(props: AuthMethodProps) {
  // Ties the label to the select, and stays unique when several such rows are on a page.
  const id = useId()
  return (
    <SettingRow label="Authentication" htmlFor={id} hasField>
      <AuthMethodSelect {...props} id={id} />
    </SettingRow>
  )
}

export function AuthMethodField(props: AuthMethodProps) {
  const id = useId()
  return (
    <div className="field">
      <label className="field-label" htmlFor={id}>
        Authentication
      </label>
      <AuthMethodSelect {...props} id={id} />
    </div>
  )
}
