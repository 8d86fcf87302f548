/** A deleted file that is no longer in the trash; its card stops offering to restore it. */
export class RestoreUnavailableError extends Error {
  override readonly name = 'RestoreUnavailableError'
}
