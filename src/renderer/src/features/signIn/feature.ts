export const loadGoogleOAuthCallback = async () =>
  (await import('./oauth/GoogleOAuthCallback')).GoogleOAuthCallback

export const loadWorkspaceAppOAuthCallback = async () =>
  (await import('./oauth/WorkspaceAppOAuthCallback')).WorkspaceAppOAuthCallback
