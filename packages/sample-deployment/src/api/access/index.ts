/*
 * Registers every group of access routes under one shared condition. The groups receive the same
 * narrowed routes and the same world, so none of them has to test for itself whether access
 * management is present.
 */
import type { Routes } from '../../http/routes.ts'
import type { World } from '../../world.ts'
import { accountRoutes } from './accounts.ts'
import { accessBuilderRoutes } from './builder.ts'
import { accessChangeRoutes } from './changes.ts'
import { roleRoutes } from './roles.ts'
import { securityLogRoutes } from './securityLog.ts'
import { subjectRoutes } from './subjects.ts'

/** Who may do what: roles, grants in Spaces, and accounts. */
export function accessRoutes(routes: Routes, world: World) {
  // Passes a function rather than its result, so that the setting can be read after registration
  // too.
  const offered = routes.onlyWhile(() => world.settings.accessManagement !== 'absent')
  for (const define of [
    subjectRoutes,
    roleRoutes,
    accountRoutes,
    accessChangeRoutes,
    securityLogRoutes,
    accessBuilderRoutes,
  ]) {
    define(offered, world)
  }
}
