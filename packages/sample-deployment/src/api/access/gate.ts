/*
 * Cuts lists into pages, matches search text, shapes people for display and checks capabilities.
 * An account search runs through findAccounts, which filters with matches and hands the survivors
 * to accountRecord. accessGate is bound to a world once but reads its settings and access data at
 * each call, so later changes count.
 */
import { z } from 'zod'
import type { Person } from '../../data/people.ts'
import { forbidden, notFound } from '../../http/errors.ts'
import { wholeNumber } from '../../http/schemas.ts'
import type { World } from '../../world.ts'

export const page = z.strictObject({ limit: wholeNumber, offset: wholeNumber })
export const searchPage = page.extend({ q: z.string().optional() })

export function pageOf<Item>(
  items: readonly Item[],
  { limit, offset }: { limit: number; offset: number },
) {
  // With 5 items, limit 2 and offset 2, end is 4 and next_offset is 4. At offset 4, end is 6, so
  // the last item comes with next_offset null.
  const end = offset + limit
  const has_more = end < items.length
  return { items: items.slice(offset, end), has_more, next_offset: has_more ? end : null }
}

export const matches = (q: string | undefined, ...texts: (string | null)[]) =>
  !q || texts.some((text) => text?.toLowerCase().includes(q.toLowerCase()))

/** Refuses people who hold none of the capabilities; an older deployment has nothing behind the gate. */
export type AccessGate = (user: Person, ...capabilities: string[]) => void

export const accessGate =
  ({ data, settings }: World): AccessGate =>
  (user, ...capabilities) => {
    // Stands before the capability check, so that without access management everybody gets the
    // same answer, whatever they hold.
    if (settings.accessManagement === 'absent') throw notFound()
    const held = data.access.capabilitiesOf(user)
    // One of the named capabilities is enough. Naming none asks only that access management be
    // present.
    if (capabilities.length > 0 && !capabilities.some((key) => held.includes(key))) {
      throw forbidden('You do not have this capability')
    }
  }

/** A person as lists of accounts and members show them. */
export const accountRecord = ({ id, email, full_name, is_active }: Person) => ({
  id,
  subject_id: id,
  email,
  full_name,
  status: is_active ? 'active' : 'inactive',
})

export const findAccounts = (among: readonly Person[], q: string | undefined) =>
  among.filter(({ email, full_name }) => matches(q, email, full_name)).map(accountRecord)
