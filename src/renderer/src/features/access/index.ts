export {
  type AdministrationRights,
  administrationRights,
  mayAdministrate,
} from './administrationRights'
export type { AccessProfileState } from './createAccessProfileController'
export { type Access, AccessProvider, useAccess, useAccessController } from './useAccess'
