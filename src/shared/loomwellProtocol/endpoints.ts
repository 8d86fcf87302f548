export const authPaths = {
  config: '/auth/config',
  login: '/auth/login',
  register: '/auth/register',
  registerVerify: '/auth/register/verify',
  registerResend: '/auth/register/resend',
  registerRecover: '/auth/register/recover',
  refresh: '/auth/refresh',
  logout: '/auth/logout',
  me: '/auth/me',
  password: '/auth/me/password',
  passwordResetRequest: '/auth/password-reset/request',
  passwordResetConfirm: '/auth/password-reset/confirm',
  publicCapability: '/public/capability',
  googleUrl: '/integrations/google/url',
  googlePoll: '/integrations/google/poll',
  deploymentCapabilities: '/deployment/capabilities',
} as const

/**
 * Paths where uploads begin, relative to the same base.
 */
export const uploadPaths = {
  chat: '/chat/uploads',
  chatFromImageUrl: '/chat/uploads/from-image-url',
  fileDrop: '/file-drops',
  directBegin: '/files/uploads',
} as const
