/** What an agent can do something about: another path, other text, a fresh look at the file. */
export type FileRefusal =
  /** The folder was disconnected before anything happened. */
  | 'local_host_unavailable'
  | 'invalid_arguments'
  | 'invalid_path'
  | 'invalid_content'
  | 'invalid_edit'
  | 'invalid_digest'
  | 'invalid_transfer'
  | 'invalid_read_range'
  | 'file_not_found'
  | 'not_regular_file'
  | 'not_directory'
  | 'symlink_not_allowed'
  | 'hard_link_not_allowed'
  | 'permission_denied'
  | 'stale_content'
  | 'stale_source'
  | 'replacement_not_found'
  | 'replacement_not_unique'
  | 'destination_exists'
  | 'not_utf8'
  | 'not_text'
  | 'content_too_large'
  | 'file_too_large_for_inline_read'
  | 'line_too_large_use_bounded_shell'
  | 'read_scan_limit_use_bounded_shell'

/** A refusal leaves the folder as it was. After `operation_failed` nobody knows. */
export class LocalFileError extends Error {
  override readonly name = 'LocalFileError'
  constructor(readonly code: FileRefusal | 'operation_failed') {
    super(code)
  }
}

const SYSTEM_CODES = new Map<unknown, FileRefusal>([
  ['ENOENT', 'file_not_found'],
  ['ENOTDIR', 'file_not_found'],
  ['ELOOP', 'symlink_not_allowed'],
  ['ENXIO', 'not_regular_file'],
  ['EACCES', 'permission_denied'],
  ['EPERM', 'permission_denied'],
  ['EROFS', 'permission_denied'],
  ['EEXIST', 'destination_exists'],
  ['ENAMETOOLONG', 'invalid_path'],
])

export const systemCodeOf = (error: unknown): unknown =>
  error instanceof Error && 'code' in error ? error.code : undefined

export const toLocalFileError = (error: unknown): LocalFileError =>
  error instanceof LocalFileError
    ? error
    : new LocalFileError(SYSTEM_CODES.get(systemCodeOf(error)) ?? 'operation_failed')
