import { createContext, useContext } from 'react'
import type { CurrentUser } from './authRecords'

const CurrentUserContext = createContext<CurrentUser | null>(null)

export const CurrentUserProvider = CurrentUserContext.Provider

export const useCurrentUser = (): CurrentUser | null => useContext(CurrentUserContext)
