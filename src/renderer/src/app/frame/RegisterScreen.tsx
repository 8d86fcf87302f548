import { Register } from '@renderer/features/signIn'
import { DesktopMainFrame } from './DesktopMainFrame'

/** The frame of the registration page, which people see before they have an account. */
export const RegisterScreen = () => (
  <DesktopMainFrame isAuthDesktop>
    <section className="chat-panel" aria-label="Register workspace">
      <Register />
    </section>
  </DesktopMainFrame>
)
