import type { ReactNode } from 'react'
import { useFocusReturn } from '@renderer/kit/controls/useFocusReturn'

/** Lies over the page. The control that closes it takes the focus along, so it goes back to where it was. */
export function SettingsPanel({ children }: { children: ReactNode }) {
  useFocusReturn()
  return <div className="workspace-panel">{children}</div>
}
