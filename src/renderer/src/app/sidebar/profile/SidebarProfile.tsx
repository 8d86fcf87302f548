import { LogOut, Moon, Power, Settings, ShieldCheck, Sun } from 'lucide-react'
import { useEffect, useRef, useState } from 'react'
import { Button } from '@renderer/kit/controls/Button'
import { ConfirmDialog } from '@renderer/kit/controls/ConfirmDialog'
import { FloatingMenu, FloatingMenuItem } from '@renderer/kit/controls/FloatingMenu'
import { Tooltip } from '@renderer/kit/controls/Tooltip'
import { usePlatform } from '@renderer/services/session/platform'
import { type AccessProfileState, mayAdministrate } from '@renderer/features/access'
import { RailButton } from '../rail/RailButton'
import './SidebarProfile.css'

interface SidebarProfileProps {
  authReady: boolean
  isLoggedIn: boolean
  currentUserName: string
  currentUserRole: string
  accessProfile: AccessProfileState
  /** Where the deployment keeps its documents, as far as it says so. */
  healthRoot: string | null
  isBusy: boolean
  themeMode: 'light' | 'dark'
  onToggleTheme(): void
  onLogin(): void
  onLogout(): void
  onOpenSettings(): void
  onOpenUserManagement(): void
}

/** The person at the foot of the rail: how the program looks to them, their settings, and the way out. */
export function SidebarProfile(props: SidebarProfileProps) {
  const { authReady, isLoggedIn, isBusy, themeMode, onLogin, onToggleTheme } = props
  const isDark = themeMode === 'dark'
  return (
    <div className="sidebar-profile">
      {isLoggedIn ? (
        <>
          <RailButton
            tooltip={isDark ? 'Switch to light mode' : 'Switch to dark mode'}
            onClick={onToggleTheme}
          >
            {isDark ? <Sun /> : <Moon />}
          </RailButton>
          <AccountMenu {...props} />
        </>
      ) : (
        <Button size="xs" waiting={!authReady || isBusy} onClick={onLogin}>
          Log in
        </Button>
      )}
    </div>
  )
}

function AccountMenu({
  currentUserName: name,
  currentUserRole,
  accessProfile,
  healthRoot,
  isBusy,
  onLogout,
  onOpenSettings,
  onOpenUserManagement,
}: SidebarProfileProps) {
  const button = useRef<HTMLButtonElement>(null)
  const [isOpen, setIsOpen] = useState(false)
  const [isLeaving, setIsLeaving] = useState(false)
  const quit = useQuit(isOpen)
  const [initial = 'U'] = name.trim()

  return (
    <>
      <Tooltip text={isOpen ? undefined : name} placement="right">
        <button
          ref={button}
          type="button"
          className="account-button"
          aria-label={`Account menu for ${name}`}
          aria-haspopup="menu"
          aria-expanded={isOpen}
          onClick={() => setIsOpen(!isOpen)}
        >
          {initial.toLocaleUpperCase()}
        </button>
      </Tooltip>
      {isOpen && (
        <FloatingMenu
          label="Account actions"
          anchorRef={button}
          placement="beside"
          className="account-menu"
          onClose={() => setIsOpen(false)}
        >
          {mayAdministrate(accessProfile, currentUserRole) && (
            <FloatingMenuItem icon={<ShieldCheck />} onSelect={onOpenUserManagement}>
              Admin
            </FloatingMenuItem>
          )}
          <FloatingMenuItem icon={<Settings />} onSelect={onOpenSettings}>
            Settings
          </FloatingMenuItem>
          <FloatingMenuItem icon={<LogOut />} onSelect={() => setIsLeaving(true)}>
            Log out
          </FloatingMenuItem>
          {quit && (
            <FloatingMenuItem icon={<Power />} onSelect={quit}>
              Quit Loomwell
            </FloatingMenuItem>
          )}
          <div className="account-person">
            <b>{name}</b>
            {healthRoot && <span>Root {healthRoot}</span>}
          </div>
        </FloatingMenu>
      )}
      {isLeaving && (
        <ConfirmDialog
          title="Log out?"
          ariaLabel="Confirm log out"
          closeLabel="Close logout confirmation"
          confirmLabel="Log out"
          waiting={isBusy}
          returnFocusRef={button}
          onClose={() => setIsLeaving(false)}
          onConfirm={() => {
            setIsLeaving(false)
            onLogout()
          }}
        >
          You will need to log in again to access your workspace.
        </ConfirmDialog>
      )}
    </>
  )
}

/** Ends the program where no tray icon does; closing its windows leaves it running. */
function useQuit(isOpen: boolean): (() => void) | null {
  const { bridge } = usePlatform()
  const [hasTray, setHasTray] = useState(true)
  useEffect(() => {
    if (isOpen) bridge?.app.hasTray().then(setHasTray, console.warn)
  }, [bridge, isOpen])
  return bridge && !hasTray ? () => void bridge.app.quit() : null
}
