/*
 * Works out the state of the sending account from what the policy stores and which accounts are
 * connected, and puts it into words. `sendingAccountOf` compares the stored provider and identity
 * with the providers. `describeSending` first deals with missing support and missing accounts, and
 * asks for that state only once sending is on. Neither changes the policy.
 */
import type { JsonRecord } from '@shared/json/records'
import type {
  EmailChoices,
  EmailProviderChoice,
} from '@renderer/services/loomwell/workflows/toolChoices'

/** From which account a step sends e-mail. */
export type SendingAccount =
  | { state: 'ready' | 'unavailable'; provider: EmailProviderChoice }
  /** Another account is connected than the one that was chosen, or none. */
  | { state: 'changed'; provider: EmailProviderChoice }
  /** An older step, which uses whichever Gmail account is connected. */
  | { state: 'older' }
  | { state: 'open' }

export function sendingAccountOf(
  policy: JsonRecord,
  providers: readonly EmailProviderChoice[],
): SendingAccount {
  const { email_account_identity: identity, email_provider: id, send_email } = policy
  // Undefined and null differ here. A policy without either field is an older one, while null is
  // what `withCapability` stores when no single account could be picked, and that leads to 'open'
  // below.
  if (id === undefined && identity === undefined && send_email === true) return { state: 'older' }
  const provider = providers.find((each) => each.id === id)
  if (!provider) return { state: 'open' }
  // The check for null comes first because a stored null would otherwise equal the null of a
  // provider without an account and pass as a match.
  if (provider.identity === null || provider.identity !== identity) {
    return { state: 'changed', provider }
  }
  return { state: provider.available ? 'ready' : 'unavailable', provider }
}

function sendsFrom({ email, id, label }: EmailProviderChoice): string {
  const account = email ? `${label} (${email})` : label
  const delivery = id === 'outlook' ? ' Graph confirms acceptance, not final delivery.' : ''
  return `Creates drafts and sends from ${account}.${delivery} Auto reviews the email; Full skips review.`
}

/**
 * `isAvailable` counts only where there is no provider list. An empty list gives false, which `??`
 * keeps.
 */
export const canSendEmail = (email: EmailChoices | null): email is EmailChoices =>
  email !== null && (email.providers?.some(({ available }) => available) ?? email.isAvailable)

/** What people read beside the switch. */
export function describeSending(policy: JsonRecord, email: EmailChoices | null): string {
  if (!email) return 'Requires Workflow email support on this Deployment.'
  const { providers, reason } = email
  if (!canSendEmail(email)) {
    const reasons = providers?.flatMap((provider) => provider.reason || [])
    return reasons?.join(' ') || reason || 'Connect a sending account with email send access first.'
  }
  if (!providers) {
    return 'Create drafts and send through the connected Gmail account without manual confirmation. Auto reviews the email; Full skips review.'
  }
  // While sending is off, a lone available account is named already, in line with
  // `withCapability`, which fills in an account only if exactly one is available.
  if (policy.send_email !== true) {
    const [first, ...others] = providers.filter(({ available }) => available)
    return first && others.length === 0
      ? sendsFrom(first)
      : 'Enable sending, then choose Gmail or Outlook and the exact account. No account is selected automatically.'
  }
  const account = sendingAccountOf(policy, providers)
  switch (account.state) {
    case 'open':
      return 'Choose a sending account before saving. No provider will be inferred.'
    case 'changed':
      return 'The saved email account changed. Choose the current account explicitly before saving.'
    case 'older':
      return 'This older Gmail grant is not bound to an exact account. Choose Gmail to pin the current account for future Runs.'
    case 'unavailable':
      return (
        account.provider.reason ||
        'The selected email account is unavailable. Choose another account explicitly.'
      )
    case 'ready':
      return sendsFrom(account.provider)
  }
}
