/*
 * Lets a person pick the account that a step sends from, and says what is wrong with the stored
 * choice. `sendingAccountOf` compares the policy with the connected accounts, and its state
 * decides what is preselected and which message appears. A choice writes provider and identity
 * into the policy together.
 */
import type { JsonRecord } from '@shared/json/records'
import type { EmailProviderChoice } from '@renderer/services/loomwell/workflows/toolChoices'
import { FormMessage } from '@renderer/kit/controls/FormMessage'
import { FormSelect } from '../FormSelect'
import { sendingAccountOf } from './sendingAccount'

const accountText = ({ email, label }: EmailProviderChoice) =>
  email ? `${label} · ${email}` : label

interface SendingAccountFieldProps {
  policy: JsonRecord
  providers: readonly EmailProviderChoice[]
  onChange(policy: JsonRecord): void
}

/** From which account a step sends. Nobody but the person chooses it, and never by accident. */
export function SendingAccountField({ policy, providers, onChange }: SendingAccountFieldProps) {
  const account = sendingAccountOf(policy, providers)
  const available = providers.filter((provider) => provider.available)
  const isOlder = account.state === 'older'
  // Only a 'ready' account is preselected. In the other states the value is empty, which selects
  // the hidden first option, so the person has to choose anew.
  const chosen = account.state === 'ready' ? account.provider.id : ''
  const changed = account.state === 'changed' ? account.provider : null

  function choose(id: string) {
    // Looks among the available accounts only, so the empty value of the placeholder finds none
    // and leaves the policy untouched.
    const provider = available.find((each) => each.id === id)
    if (!provider) return
    // Both fields have to change at once. With a new provider beside the old identity,
    // `sendingAccountOf` would answer 'changed'.
    onChange({
      ...policy,
      email_provider: provider.id,
      email_account_identity: provider.identity,
    })
  }
  return (
    <div className="tool-account">
      <FormSelect
        label="Sending account"
        aria-label="Workflow email sending account"
        options={[
          {
            value: '',
            label: isOlder
              ? 'Gmail · older grant, not bound to an exact account'
              : 'Choose a sending account',
            hidden: true,
          },
          ...available.map((provider) => ({ value: provider.id, label: accountText(provider) })),
        ]}
        value={chosen}
        onChange={choose}
      />
      {changed?.identity === null && (
        <FormMessage role="alert">
          No {changed.label} account is connected. Connect it with email sending access or choose
          another provider.
        </FormMessage>
      )}
      {isOlder && (
        <p role="status">This older Gmail grant sends from your connected Gmail account.</p>
      )}
      {available.map((provider) => (
        <p key={provider.id}>{accountText(provider)}: Ready to send.</p>
      ))}
    </div>
  )
}
