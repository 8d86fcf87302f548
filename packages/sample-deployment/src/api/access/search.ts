/*
 * Holds the search query and the account search that the role and subject routes share.
 * findAccounts filters with matches, then reduces each person to the fields of accountRecord.
 */
import { z } from 'zod'
import type { Person } from '../../data/people.ts'
import { positions } from '../../http/paging.ts'

export const search = positions.extend({ q: z.string().optional() })

/**
 * A missing or empty q matches everything. Otherwise "AN" finds "Joanna" in any of the texts, and
 * a null text never matches.
 */
export const matches = (q: string | undefined, ...texts: (string | null)[]) =>
  !q || texts.some((text) => text?.toLowerCase().includes(q.toLowerCase()))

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
