import type { HostWindow } from '@loomwell/desktop-host'
import type { MainWindowBootstrap, WindowBootstrap, WindowRole } from '@shared/bridge'

export const MAIN_BOOTSTRAP: MainWindowBootstrap = Object.freeze({ role: 'main' })

/** What each window was made for. It never changes. */
export interface WindowRoles {
  registerWindowRole(window: HostWindow, bootstrap: WindowBootstrap): void
  /** Nothing for the helper windows of dictation and meetings, which have no role. */
  getWindowRole(window: HostWindow | null): WindowRole | undefined
  getWindowBootstrap(window: HostWindow | null): WindowBootstrap
}

export function createWindowRoles(): WindowRoles {
  // A window keeps its role after it closed: its last messages may still be on their way.
  const bootstraps = new WeakMap<HostWindow, WindowBootstrap>()
  const find = (window: HostWindow | null) => (window ? bootstraps.get(window) : undefined)
  return {
    registerWindowRole(window, bootstrap) {
      if (bootstraps.has(window)) throw new Error('Window role is immutable.')
      bootstraps.set(window, Object.freeze({ ...bootstrap }))
    },
    getWindowRole: (window) => find(window)?.role,
    getWindowBootstrap: (window) => find(window) ?? MAIN_BOOTSTRAP,
  }
}

export const isAuxiliaryWindowRole = (role: WindowRole | undefined): boolean =>
  role === 'document' || role === 'chat'
