/** A command that was not started; the folder is as it was. */
export class CommandRefusal extends Error {
  override readonly name = 'CommandRefusal'
  constructor(
    readonly code:
      | 'invalid_command'
      | 'invalid_local_folder'
      | 'unsupported_cwd_change'
      | 'cwd_outside_local_folder'
      | 'cancelled'
      | 'unsafe_output_directory',
  ) {
    super(code)
  }
}
