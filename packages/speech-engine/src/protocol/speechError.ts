const DISK_FULL: readonly unknown[] = ['ENOSPC', 'EDQUOT', 'EFBIG']

/** What to tell people about a failure. */
export function messageOf(error: unknown): string {
  if (!(error instanceof Error)) return String(error)
  return 'code' in error && DISK_FULL.includes(error.code) ? 'The disk is full.' : error.message
}

/** A refusal that people read; `kind` names the reason for programs. */
export class SpeechError extends Error {
  override readonly name = 'SpeechError'
  readonly kind: string
  constructor(message: string, kind: string) {
    super(message)
    this.kind = kind
  }
}
