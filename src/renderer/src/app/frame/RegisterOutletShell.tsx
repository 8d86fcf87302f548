import type { ReactNode } from 'react'
import { Outlet } from 'react-router'
import type { AppOutletContext } from '../outletContext'
import { DesktopMainFrame } from './DesktopMainFrame'

interface RegisterOutletShellProps {
  outletContext: AppOutletContext
  children?: ReactNode
}

/** The frame of the registration page, which people see before they have an account. */
export function RegisterOutletShell({ outletContext, children }: RegisterOutletShellProps) {
  return (
    <DesktopMainFrame isAuthDesktop>
      <section className="chat-panel" aria-label="Register workspace">
        <Outlet context={outletContext} />
      </section>
      {children}
    </DesktopMainFrame>
  )
}
