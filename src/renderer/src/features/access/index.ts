export {
  type AdministrationRights,
  administrationRights,
  mayAdministrate,
} from './administrationRights'
export type { AccessProfileState } from './createAccessProfileController'
export { AccessProvider, useAccess, useAccessController } from './useAccess'
