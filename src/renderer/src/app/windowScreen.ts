import type { AuthSessionController } from '@renderer/features/signIn'

/** What a window shows as a whole. */
export type WindowScreen = 'opening-chat' | 'connect' | 'register' | 'sign-in' | 'workspace'

interface WindowState {
  auth: Pick<AuthSessionController, 'authScreenStep' | 'configuredBaseUrl' | 'isLoggedIn'>
  /** The window holds a single chat, and that is not on screen yet. */
  isOpeningChat: boolean
  isRegisterRoute: boolean
}

export function windowScreen({ auth, isOpeningChat, isRegisterRoute }: WindowState): WindowScreen {
  if (isOpeningChat) return 'opening-chat'
  if (!auth.configuredBaseUrl || auth.authScreenStep !== 'signin') return 'connect'
  if (auth.isLoggedIn) return 'workspace'
  return isRegisterRoute ? 'register' : 'sign-in'
}
