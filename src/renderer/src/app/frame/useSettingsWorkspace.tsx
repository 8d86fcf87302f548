/*
 * Keeps the last location and route from before settings opened, and draws the outlet with them
 * while settings are shown. Otherwise it passes the current ones through.
 */
import { useContext, useState } from 'react'
import {
  Outlet,
  UNSAFE_LocationContext as LocationContext,
  UNSAFE_RouteContext as RouteContext,
} from 'react-router'

/** The page behind settings: it stays as the person left it, at the address where they left it. */
export function useSettingsWorkspace(isShowingSettings: boolean) {
  const current = { location: useContext(LocationContext), route: useContext(RouteContext) }
  const [left, setLeft] = useState(current)
  // `current` is a new object on each render, so its two parts are compared; comparing the whole
  // would set state endlessly.
  const hasMoved = left.location !== current.location || left.route !== current.route
  if (hasMoved && !isShowingSettings) setLeft(current)

  const returnKey: unknown = current.location.location.state?.settingsReturnKey
  // If settings were the first page, no key matches and the current location is used.
  const isBehind = isShowingSettings && left.location.location.key === returnKey
  const { location, route } = isBehind ? left : current
  return {
    location: location.location,
    outlet: (
      <LocationContext value={location}>
        <RouteContext value={route}>
          <Outlet />
        </RouteContext>
      </LocationContext>
    ),
  }
}
