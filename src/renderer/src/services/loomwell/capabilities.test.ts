/*
 * Reads the public capability through a real transport from a started deployment and compares it
 * with what should be believed. Rows with an answer put it in place of the deployment's own; the
 * first row lets the deployment speak for itself.
 */
import { beforeEach, expect, it } from 'vitest'
import { startDeployment } from '@shared/testing/startDeployment'
import { apiBaseUrl } from '@shared/loomwellProtocol'
import { systemClock } from '@shared/time/clock'
import { defaultPublicCapability, readPublicCapability } from './capabilities'
import { createLoomwellTransport } from './transport'

const deployment = await startDeployment({ registration: 'invite' })
// The rows share one deployment, so an answer left behind would reach the next row.
beforeEach(() => deployment.faults.clear())

const unsupported = { discovery: { available: true, supported: false } }

// In the second row 'yes' is no boolean, so even the sound `email_configured` is dropped, while
// `registration_enabled: false` still counts. The 404 covers one path, so the sign-in
// configuration can still tell about Google.
it.each([
  [
    'what the deployment states',
    undefined,
    { emailConfigured: true, inviteRequired: true, registrationPolicyAvailable: true },
  ],
  [
    'nothing of a record that is not sound',
    {
      status: 200,
      body: { email_configured: true, google_sign_in_enabled: 'yes', registration_enabled: false },
    },
    {
      ...defaultPublicCapability,
      ...unsupported,
      registrationEnabled: false,
    },
  ],
  [
    'nothing of no record',
    { status: 200, body: 'null' },
    { ...defaultPublicCapability, ...unsupported },
  ],
  [
    'only Google of an older deployment',
    { status: 404 },
    { ...defaultPublicCapability, googleSignInEnabled: true },
  ],
  ['nothing of a deployment in trouble', { status: 500 }, defaultPublicCapability],
])('believes %s', async (_, answer, capability) => {
  if (answer) deployment.faults.add({ path: '/v1/public/capability', answer })
  const transport = createLoomwellTransport(
    { apiBase: apiBaseUrl(deployment.origin) },
    { clock: systemClock, webCommands: () => Promise.reject(new Error('Not needed.')) },
  )
  expect(await readPublicCapability(transport)).toMatchObject(capability)
})
