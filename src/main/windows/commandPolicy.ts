import type { HostWindow } from '@loomwell/desktop-host'
import type { WindowBootstrap } from '@shared/bridge'
import type { JsonRecord } from '@shared/json/records'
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

/** The one command that names a file of this machine instead of bringing its content. */
const UPLOAD_FROM_DISK = 'loomwell_chat_attachment_upload_direct'

/** Throws when a page wants a file sent that no person gave to it. */
export function requireGivenFile(
  command: string,
  { filePath }: JsonRecord,
  window: HostWindow,
): void {
  if (command !== UPLOAD_FROM_DISK || typeof filePath !== 'string') return
  if (filePath.trim() && !window.wasGivenFile(filePath)) {
    throw new Error('Choose this file again to attach it.')
  }
}
