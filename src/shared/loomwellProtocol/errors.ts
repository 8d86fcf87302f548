/** The codes that the client itself gives; deployments may name others, which pass through. */
export type KnownErrorCode =
  | 'unauthorized'
  | 'not_found'
  | 'stale_revision'
  | 'validation_failed'
  | 'backend_error'
  | 'space_conflict'
  | 'invalid_path'
  | 'replay_resync_required'
  | 'active_runs'
  | 'invalid_grant'

export type LoomwellErrorCode = KnownErrorCode | (string & {})

/** Input that never becomes a request: a bad address, path, identifier or file. */
export class LoomwellProtocolError extends Error {
  override readonly name = 'LoomwellProtocolError'

  constructor(
    readonly code: LoomwellErrorCode,
    message: string,
    readonly status = 0,
    readonly detail?: unknown,
  ) {
    super(message)
  }
}
