/** What to tell people about a failure. */
export const messageOf = (error: unknown): string =>
  error instanceof Error ? error.message : String(error)

/** A refusal that people read; `kind` names the reason for programs. */
export class SpeechError extends Error {
  override readonly name = 'SpeechError'
  readonly kind: string
  constructor(message: string, kind: string) {
    super(message)
    this.kind = kind
  }
}
