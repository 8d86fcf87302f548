/*
 * Checks how the phase of access management and a person's capabilities together decide which
 * administration routes answer. The rows share one deployment.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { createSampleDeployment, type SampleDeployment } from '../../index.ts'
import { caller } from '../../testing/caller.ts'

let deployment: SampleDeployment
beforeAll(async () => {
  deployment = await createSampleDeployment()
})
afterAll(() => deployment.close())

test.each([
  // Ines holds a Role that lets her invite people, and nothing else.
  ['active', 'ines', '/admin/invites', 200],
  ['active', 'ines', '/admin/ai-providers', 403],
  ['active', 'maria', '/admin/invites', 403],
  ['active', 'admin', '/access/security-log', 200],
  ['dormant', 'ines', '/admin/invites', 403],
  ['dormant', 'admin', '/admin/invites', 200],
  ['absent', 'admin', '/access/profile', 404],
  ['absent', 'admin', '/admin/invites', 200],
] as const)('while access management is %s, %s gets %s: %i', async (phase, who, path, status) => {
  // Settings are changed on the running deployment. Every row sets its own phase before the
  // request, so none depends on what an earlier row left behind.
  deployment.settings.accessManagement = phase
  expect((await caller(deployment, who)('GET', path)).status).toBe(status)
})
