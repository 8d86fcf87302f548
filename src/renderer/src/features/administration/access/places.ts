/*
 * Holds the chosen Role or Space, its tab and any Role edits in two separate zustand stores, which
 * are created together and shared through a provider.
 */
import { createStore, type StoreApi } from 'zustand/vanilla'
import { providedValue } from '@renderer/kit/lib/providedValue'
import type { AccessSpace } from '@renderer/services/loomwell/access/accessRecords'
import type { RoleEdits } from './roles/roleEdits'

export type RoleTab = 'capabilities' | 'spaces' | 'members'

export interface RolesPlace {
  roleId: string | null
  tab: RoleTab
  edits: RoleEdits | null
}

export interface SpacesPlace {
  space: AccessSpace | null
  tab: 'people' | 'roles'
}

/** Where somebody was in Roles and in Spaces, for as long as the administration is open. */
export interface AccessPlaces {
  roles: StoreApi<RolesPlace>
  spaces: StoreApi<SpacesPlace>
}

export const [AccessPlacesProvider, useAccessPlaces] = providedValue<AccessPlaces>('the places')

/**
 * Each call makes new stores with nothing chosen, so the result has to be kept: calling it on
 * every render would forget the places.
 */
export const createAccessPlaces = (): AccessPlaces => ({
  roles: createStore<RolesPlace>()(() => ({ roleId: null, tab: 'capabilities', edits: null })),
  spaces: createStore<SpacesPlace>()(() => ({ space: null, tab: 'people' })),
})
