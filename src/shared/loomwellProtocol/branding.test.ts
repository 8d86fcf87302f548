/*
 * Checks that a deployment's display name loses outer spaces, control and direction marks, and
 * that the default replaces an unusable one.
 */
import { expect, it } from 'vitest'
import { parseBranding } from './branding'

it.each([
  [' Northlight ', 'Northlight'],
  ['North\u202elight\n', 'Northlight'],
  ['\u0007\u2066', 'Loomwell'],
  [7, 'Loomwell'],
])('calls a deployment that names itself %o %s', (display_name, displayName) => {
  expect(parseBranding({ display_name }, 'https://a.example/v1')).toMatchObject({ displayName })
})
