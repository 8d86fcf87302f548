export type { AccessProfileState } from './createAccessProfileController'
export { useAccessProfile } from './useAccessProfile'
