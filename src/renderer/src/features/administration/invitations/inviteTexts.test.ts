/*
 * Pins down the wording and address parsing of the invitations by calling the pure functions with
 * literal input; neither a deployment nor a store is involved.
 */
import { expect, it } from 'vitest'
import { parseAddresses, wordInvites, wordRetry } from './inviteTexts'

/**
 * The delivery status doubles as the id, since the wording never looks at ids. Left out, it stays
 * undefined, which counts as 'manual'.
 */
const invite = (email_delivery_status?: string) => ({
  id: email_delivery_status ?? '',
  invited_email: 'ann@a.example',
  invite_key: 'ABCD1234',
  status: 'pending',
  email_delivery_status,
})

// The last row mixes deliveries: one of three was sent, so 3 - 1 = 2 are not confirmed, and the
// invitation without any status is among them.
it.each([
  [['sent'], true, 'Invite sent to ann@a.example. The code remains available below.'],
  [['sent'], false, 'Invite created. Share code ABCD1234 manually.'],
  [['failed'], true, 'Invite created, but email was not sent. Copy the code or retry below.'],
  [['sent', 'sent'], true, '2 invites sent.'],
  [['sent', 'sent'], false, '2 invites created. Copy each code from the list below.'],
  [
    ['sent', 'uncertain', undefined],
    true,
    '3 invites created. 1 sent; 2 not confirmed — copy or retry those below.',
  ],
])('says no more than is known of %j, by e-mail: %s', (deliveries, isEmailed, words) => {
  expect(wordInvites(deliveries.map(invite), isEmailed)).toBe(words)
})

it('does not call an uncertain delivery a failed one', () => {
  expect(wordRetry(invite('uncertain'))).toContain('delivery is uncertain')
  expect(wordRetry(invite('failed'))).toBe('Invite created, but email was not sent.')
})

// Without a "<" every word counts, so "carl" stays and can be refused by name. With one, words
// that look like names go: "J.R." has a single letter after its dot, while "ben.a.example" has
// ".example" and stays as a mistyped address.
it.each([
  ['Ann@a.example, ann@a.example; ben@a.example\n carl', 'ann@a.example ben@a.example carl'],
  ['Smith, Ann <ann@a.example>; "Ben O\'Hara" <ben@a.example>', 'ann@a.example ben@a.example'],
  ['"ann@a.example" <ann@a.example>, J.R. Ben <ben@a.example>', 'ann@a.example ben@a.example'],
  ['Ann <ann@a.example>\nben.a.example', 'ann@a.example ben.a.example'],
])('finds the addresses in %j', (text, addresses) => {
  expect(parseAddresses(text)).toEqual(addresses.split(' '))
})
