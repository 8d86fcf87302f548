/*
 * Checks, case by case, whether capabilities or the role open the administration.
 */
import { expect, it } from 'vitest'
import type { AccessProfileState } from './createAccessProfileController'
import { mayAdministrate } from './administrationRights'

/**
 * The profile's phase always matches the kind, as it does in the controller.
 */
const inPhase = (kind: 'active' | 'dormant', ...capabilities: string[]): AccessProfileState => ({
  kind,
  profile: { phase: kind, revision: 1, capabilities },
})

// Capabilities count only in the active phase: 'view_usage' admits an active member but not a
// dormant one, and 'super_admin' does not help without a fitting capability.
it.each([
  ['a capability of administration', inPhase('active', 'view_usage'), 'member', true],
  ['capabilities that are none', inPhase('active', 'use_agents'), 'super_admin', false],
  ['the role, where access management sleeps', inPhase('dormant'), 'admin', true],
  ['no such role', inPhase('dormant', 'view_usage'), 'member', false],
  ['the role, on an older deployment', { kind: 'legacy' } as const, 'super_admin', true],
  ['nothing that is known yet', { kind: 'loading' } as const, 'super_admin', false],
])('decides by %s who sees the administration', (_, access, role, expected) => {
  expect(mayAdministrate(access, role)).toBe(expected)
})
