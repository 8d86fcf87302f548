import { isDesktopRuntime } from '@renderer/services/loomwell/transport/runtime'
import type { RoutedPage } from '@renderer/services/workspace/workspacePage'

const CALLBACKS: readonly RoutedPage[] = [
  {
    path: 'oauth/google/callback',
    load: async () => (await import('./oauth/GoogleOAuthCallback')).GoogleOAuthCallback,
  },
  {
    path: 'oauth/workspace-app/callback',
    load: async () => (await import('./oauth/WorkspaceAppOAuthCallback')).WorkspaceAppOAuthCallback,
  },
]

/**
 * Where the pages of providers lead back to. On the desktop that is the program itself: there only a link that
 * somebody else has written could lead to such a page, and would join their account.
 */
export const oauthCallbacks = isDesktopRuntime() ? [] : CALLBACKS
