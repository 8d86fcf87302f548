/*
 * Hands the signed-in person down to components, and tells which roles manage the workspace.
 */
import { createContext, useContext } from 'react'
import type { CurrentUser } from './authRecords'

const CurrentUserContext = createContext<CurrentUser | null>(null)

export const CurrentUserProvider = CurrentUserContext.Provider

/**
 * Null also where no provider stands above the component.
 */
export const useCurrentUser = (): CurrentUser | null => useContext(CurrentUserContext)

/** Whether a role manages the whole workspace. */
export const isAdministrator = (role: string | undefined): boolean =>
  role === 'admin' || role === 'super_admin'
