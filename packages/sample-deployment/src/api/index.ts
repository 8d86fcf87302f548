import type { Routes } from '../http/routes.ts'
import type { World } from '../world.ts'
import { authRoutes } from './auth.ts'
import { deploymentRoutes } from './deployment.ts'

/** One file a family; a new one is named here and nowhere else. */
const families: ((routes: Routes, world: World) => void)[] = [deploymentRoutes, authRoutes]

export function apiRoutes(routes: Routes, world: World) {
  for (const family of families) family(routes, world)
}
