import { useState } from 'react'
import { useLocation } from '@renderer/kit/router/Router'

/** Where the page behind settings is: it stays as the person left it, at the address where they left it. */
export function usePageLocation(isShowingSettings: boolean) {
  const current = useLocation()
  const [left, setLeft] = useState(current)
  if (left !== current && !isShowingSettings) setLeft(current)
  return isShowingSettings && left.key === current.state?.settingsReturnKey ? left : current
}
