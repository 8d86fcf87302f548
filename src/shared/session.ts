/**
 * Who is signed in where, as one value: requests, sockets, caches and stored drafts take a `Session`,
 * so that a token cannot reach another deployment than its own.
 */
export interface Session {
  /** The roster entry; null on the web, where the page belongs to one deployment. */
  readonly instanceId: string | null
  /** This session's deployment, for ever: its origin followed by `/v1`. */
  readonly apiBase: string
  readonly userId: string
  /** The newest token of this user on this deployment. A renewed token is the same session. */
  accessToken(): string
  /**
   * Has the sign-in renewed because the deployment refuses this token: it may have run out while the machine
   * slept. Resolves when that was tried.
   */
  replaceToken?(refused: string): Promise<void>
  /** Fires when the window leaves this session. */
  readonly signal: AbortSignal
}
