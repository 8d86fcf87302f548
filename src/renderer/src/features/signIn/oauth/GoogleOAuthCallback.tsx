/*
 * Gives the shared OAuthCallback page what it needs for Google: its texts, the settings address
 * and the call that trades the code and state for a connection.
 */
import { createIntegrationClient } from '@renderer/services/loomwell/integrations/integrationClient'
import { OAuthCallback, type OAuthReturn } from './OAuthCallback'

const flow: OAuthReturn = {
  finishing: 'Finishing Google connection…',
  failed: 'Google connection failed.',
  incomplete: 'Missing Google callback parameters.',
  settings: { path: '/settings', outcome: 'google' },
  // Resolves with nothing, so success leads to /settings?google=success without a message.
  async exchange(transport, code, state) {
    await createIntegrationClient(transport).exchangeGoogleIntegrationCode(code, state)
  },
}

/** Finishes connecting the person's own Google account. */
export const GoogleOAuthCallback = () => <OAuthCallback flow={flow} />
