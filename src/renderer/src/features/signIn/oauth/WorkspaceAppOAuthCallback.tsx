/*
 * Gives the shared OAuthCallback page what it needs for a Workspace App: its texts, the way back
 * to /admin and the exchange of code and state.
 */
import { createAppBlueprintClient } from '@renderer/services/loomwell/integrations/appBlueprints'
import { OAuthCallback, type OAuthReturn } from './OAuthCallback'

const flow: OAuthReturn = {
  finishing: 'Finishing Workspace App authorization…',
  failed: 'Workspace App authorization failed.',
  incomplete: 'Missing Workspace App callback parameters.',
  settings: { path: '/admin', outcome: 'workspaceAppOAuth' },
  async exchange(transport, code, state) {
    const client = createAppBlueprintClient(transport)
    // The label goes into the success message, so "Files" ends up as
    // message=%22Files%22%20is%20now%20authorized%20via%20OAuth.
    const { label } = await client.exchangeWorkspaceAppOAuth(code, state)
    return `"${label}" is now authorized via OAuth.`
  },
}

/** Finishes signing the deployment in to an application that everybody shares. */
export const WorkspaceAppOAuthCallback = () => <OAuthCallback flow={flow} />
