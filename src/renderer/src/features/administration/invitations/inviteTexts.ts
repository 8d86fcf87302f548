import type { AdminInvite } from '@renderer/services/loomwell/admin/adminRecords'

const hasNames = (text: string) => text.includes('<')
/** One that was mistyped, such as "ann.example.com", is no name: people have to hear of it. */
const isName = (word: string) => !/@|\.\w{2}/.test(word)

/**
 * One address each, in the order in which they were typed. Mail programs copy them with names:
 * `Smith, Ann <ann@example.com>; "Ben" <ben@example.com>`.
 */
export const parseAddresses = (text: string): string[] => {
  const words = text.toLowerCase().split(hasNames(text) ? /[\s,;<>"]+/ : /[\s,;]+/)
  return [...new Set(words.filter((word) => word && !(hasNames(text) && isName(word))))]
}

/** What became of an invitation's e-mail; one that says nothing never had any. */
export const deliveryOf = ({ email_delivery_status }: AdminInvite): string =>
  email_delivery_status ?? 'manual'

const UNCERTAIN = 'Invite created, but delivery is uncertain. The first message may have arrived.'

function wordInvite(invite: AdminInvite, isEmailed: boolean): string {
  const delivery = isEmailed ? deliveryOf(invite) : 'manual'
  switch (delivery) {
    case 'manual':
      return `Invite created. Share code ${invite.invite_key ?? ''} manually.`
    case 'sent':
      return `Invite sent to ${invite.invited_email}. The code remains available below.`
    case 'failed':
      return 'Invite created, but email was not sent. Copy the code or retry below.'
    case 'uncertain':
      return UNCERTAIN
    default:
      return 'Invite created. Email delivery is pending.'
  }
}

/** What has happened to those who were invited at once. */
export function wordInvites(invites: readonly AdminInvite[], isEmailed: boolean): string {
  const [first] = invites
  if (!first) return ''
  if (invites.length === 1) return wordInvite(first, isEmailed)
  const created = `${invites.length} invites created.`
  if (!isEmailed) return `${created} Copy each code from the list below.`
  const sent = invites.filter((invite) => deliveryOf(invite) === 'sent').length
  if (sent === invites.length) return `${sent} invites sent.`
  return `${created} ${sent} sent; ${invites.length - sent} not confirmed — copy or retry those below.`
}

export interface Refusal {
  address: string
  message: string
}

export function wordRefusals(refusals: readonly Refusal[], hasInvited: boolean): string {
  const [first] = refusals
  if (first && refusals.length === 1 && !hasInvited) return first.message
  const each = refusals.map(({ address, message }) => `${address} (${message})`)
  return `Could not invite ${each.join('; ')}.`
}

/** What became of an e-mail that was sent again. */
export function wordRetry(invite: AdminInvite): string {
  switch (deliveryOf(invite)) {
    case 'sent':
      return 'Invite email sent.'
    case 'pending':
      return 'Invite email is pending.'
    case 'uncertain':
      return UNCERTAIN
    default:
      return 'Invite created, but email was not sent.'
  }
}
