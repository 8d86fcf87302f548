import type { WindowBootstrap } from '@shared/bridge'
import type { Instances } from '../instances'

/** Reading how one can sign in changes nothing, so every window may do it. */
const DOCUMENT_WINDOW_ALLOWED_AUTH_COMMAND = 'loomwell_auth_config'

/** Only the main window changes who is signed in where, or administers a deployment. */
export function isDocumentWindowCommandAllowed(command: string): boolean {
  if (command === DOCUMENT_WINDOW_ALLOWED_AUTH_COMMAND) return true
  return command !== 'loomwell_set_base_url' && !/^loomwell_(admin|auth)_/.test(command)
}

/** Throws when a window may not run a command, or no longer belongs to the session in use. */
export function requireCommandAllowed(
  command: string,
  bootstrap: WindowBootstrap,
  { roster, sessions }: Pick<Instances, 'roster' | 'sessions'>,
): void {
  if (bootstrap.role === 'main') return
  if (!isDocumentWindowCommandAllowed(command)) {
    throw new Error(
      `Auxiliary windows cannot invoke deployment/auth mutation command "${command}".`,
    )
  }
  const isActive = roster.activeId === bootstrap.instanceId
  if (bootstrap.role === 'document') {
    if (!isActive) throw new Error('Document window is no longer bound to the active Deployment.')
  } else if (!isActive || sessions.getSessionUser(roster.activeId)?.id !== bootstrap.userId) {
    throw new Error('Chat window is no longer bound to the active session.')
  }
}
