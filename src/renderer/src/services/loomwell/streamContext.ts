import type { Session } from '@shared/session'
import type { SocketPlatform } from '../sockets/socket'

/** Whose stream it is, and what it needs of the platform. */
export interface StreamContext extends SocketPlatform {
  readonly session: Session
  /** Called whenever an agent may have changed what pages show. */
  onChange?(): void
}
