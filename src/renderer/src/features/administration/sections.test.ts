/*
 * Checks which section ids are offered for given capabilities, by building real rights from a
 * profile and passing them to `sectionsFor`.
 */
import { expect, it } from 'vitest'
import { administrationRights } from '@renderer/features/access'
import { sectionsFor } from './sections'

const idsFor = (capabilities: string[], administration_entry = false) => {
  const profile = { phase: 'active', revision: 1, capabilities, administration_entry }
  const rights = administrationRights({ kind: 'active', profile }, 'member')
  // Without rights there is nothing to filter, which counts as no sections.
  return rights ? sectionsFor(rights).all.map(({ id }) => id) : []
}

it.each([
  ['somebody who manages a Space', [], true, ['access-roles', 'access-spaces']],
  ['a reader of the log', ['view_security_log'], false, ['security-log']],
  ['whoever may look into access, from the Roles', ['view_access'], true, ['access-people']],
  ['nobody without a right to it', ['use_company_wide_search'], false, []],
])('offers sections to %s', (_, capabilities, entry, expected) => {
  const offered = idsFor(capabilities, entry)
  expect(offered).toEqual(expect.arrayContaining(expected))
  // `arrayContaining([])` matches whatever array it gets, so an empty expectation needs this exact
  // comparison.
  if (expected.length === 0) expect(offered).toEqual([])
})
