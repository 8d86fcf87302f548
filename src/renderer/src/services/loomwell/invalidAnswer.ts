import type { Check } from '@shared/json/checks'

/** The deployment answered something else than its contract says. */
export class InvalidAnswerError extends Error {
  override readonly name = 'InvalidAnswerError'
}

/** The answer unchanged, once it holds what its readers rely on. */
export function admit<T>(
  answer: unknown,
  check: Check<T>,
  refusal = 'The deployment sent an unexpected answer.',
): T {
  if (!check(answer)) throw new InvalidAnswerError(refusal)
  return answer
}
