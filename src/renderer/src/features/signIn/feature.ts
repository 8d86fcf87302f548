import type { RoutedPage } from '@renderer/services/workspacePage'

/** Where the pages of providers lead back to. */
export const oauthCallbacks: readonly RoutedPage[] = [
  {
    path: 'oauth/google/callback',
    load: async () => (await import('./oauth/GoogleOAuthCallback')).GoogleOAuthCallback,
  },
  {
    path: 'oauth/workspace-app/callback',
    load: async () => (await import('./oauth/WorkspaceAppOAuthCallback')).WorkspaceAppOAuthCallback,
  },
]
