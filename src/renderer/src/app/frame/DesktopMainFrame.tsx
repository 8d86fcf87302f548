/*
 * Puts a screen into the main element below a strip for dragging the window, which is hidden from
 * assistive technology because it has no content.
 */
import type { ReactNode } from 'react'
import { classNames } from '@renderer/kit/controls/classNames'

interface DesktopMainFrameProps {
  /** For the screens before the workspace. */
  isAuthDesktop?: boolean
  children?: ReactNode
}

export function DesktopMainFrame({ isAuthDesktop = false, children }: DesktopMainFrameProps) {
  return (
    <main className={classNames('desktop', isAuthDesktop && 'auth-desktop')}>
      <div className="window-drag-region" aria-hidden="true" />
      {children}
    </main>
  )
}
