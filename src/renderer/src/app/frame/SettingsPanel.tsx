import { type ReactNode, useEffect, useState } from 'react'

/** Lies over the page. The control that closes it takes the focus along, so it goes back to where it was. */
export function SettingsPanel({ children }: { children: ReactNode }) {
  const [opener] = useState(() => document.activeElement)
  useEffect(
    () => () => {
      const isLost = document.activeElement === document.body
      if (isLost && opener instanceof HTMLElement) opener.focus()
    },
    [opener],
  )
  return <div className="workspace-panel">{children}</div>
}
