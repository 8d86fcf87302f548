import { recordOf, textOf } from '@shared/json/records'

/** The engine refused a request; `kind` names the reason for programs. */
export class SpeechEngineError extends Error {
  override readonly name = 'SpeechEngineError'
  readonly kind: string
  constructor(message: string, kind: string) {
    super(message)
    this.kind = kind
  }
}

/** Reads the failure that an answer carries. */
export function readEngineError(error: unknown): SpeechEngineError {
  const { message, kind } = recordOf(error)
  return new SpeechEngineError(
    textOf(message) || 'Unknown transcription-core error',
    textOf(kind) || 'unknown',
  )
}

/** Whether a request failed because its engine process had ended. */
export const isEngineGone = (error: unknown): boolean =>
  error instanceof Error &&
  (/process exited/i.test(error.message) || ('code' in error && error.code === 'EPIPE'))
