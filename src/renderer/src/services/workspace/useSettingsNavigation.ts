/*
 * Opens, switches and closes settings and administration as one history entry on top of the page
 * behind. That entry's state carries the key of the page behind and the deployment it was opened
 * for, and each switch between the two hands the key on.
 */
import { useCallback } from 'react'
import { useLocation, useNavigate } from '@renderer/kit/router/Router'
import { useConnection } from '../session/connection'

/** Settings and administration lie over the page from which they were opened. */
export function useSettingsNavigation() {
  const navigate = useNavigate()
  const { key, pathname, state } = useLocation()
  const isSettingsRoute = pathname === '/settings'
  const isAdminSettingsRoute = pathname === '/admin'
  const isOpen = isSettingsRoute || isAdminSettingsRoute
  /** The page behind: closing goes back to it. */
  const returnKey: unknown = isOpen ? state?.settingsReturnKey : key

  const activeId = useConnection()?.session.instanceId ?? null
  // From a page with key "a", the first call pushes an entry with `settingsReturnKey` "a". A
  // further call replaces that entry and keeps "a", so a single step back still reaches the page.
  const open = useCallback(
    (to: string) =>
      navigate(to, {
        replace: isOpen,
        state: { settingsReturnKey: returnKey, settingsOf: activeId },
      }),
    [navigate, isOpen, returnKey, activeId],
  )
  const openSettings = useCallback(
    (section = 'account') => open(`/settings?section=${encodeURIComponent(section)}`),
    [open],
  )
  const openUserManagement = useCallback(() => open('/admin'), [open])
  const openAdministration = useCallback(
    (section: string, details?: Readonly<Record<string, string>>) =>
      open(`/admin?${new URLSearchParams({ section, ...details })}`),
    [open],
  )
  // Without a key, as when the address was entered directly, there is no known page to go back to,
  // so the start page takes the place of this entry.
  const closeSettings = useCallback(
    () => void (returnKey ? navigate(-1) : navigate('/', { replace: true })),
    [navigate, returnKey],
  )
  /** They were opened for another deployment than the window shows now. */
  const isOfOther =
    isOpen && Boolean(activeId && state?.settingsOf && state.settingsOf !== activeId)
  return {
    isOfOther,
    isSettingsRoute,
    isAdminSettingsRoute,
    openSettings,
    openUserManagement,
    openAdministration,
    closeSettings,
  }
}
