export type { AccessProfileState } from './createAccessProfileController'
export { type Access, AccessProvider, useAccess, useAccessController } from './useAccess'
