/** The deployment answered something else than its contract says. */
export class InvalidAnswerError extends Error {
  override readonly name = 'InvalidAnswerError'
}
