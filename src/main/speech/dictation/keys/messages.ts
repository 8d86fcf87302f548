import type { NativeTextRequest } from '../macText'

/** What the program asks of the thread that watches the keyboard. */
export type KeyCommand =
  | { type: 'start' }
  | { type: 'stop' }
  | { type: 'dispose' }
  /** Expires at `deadline`, a time of the clock. */
  | { type: 'keyTap'; requestId: number; key: string; withShift: boolean; deadline: number }
  | ({ type: 'insertText'; requestId: number } & NativeTextRequest)

export type KeyDirection = 'keydown' | 'keyup'

export type KeyNews =
  | { type: 'ready' }
  | { type: 'started' }
  | { type: 'stopped' }
  | { type: 'keyTapAck'; requestId: number }
  | { type: 'insertTextAck'; requestId: number }
  | { type: 'error'; op: KeyCommand['type']; message: string; requestId?: number }
  /** Keys that the keyboard hook does not know have no token. */
  | { type: 'key'; kind: KeyDirection; token: string | null }
