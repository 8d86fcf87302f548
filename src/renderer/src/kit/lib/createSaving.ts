import { withTimeLimit } from '@shared/async/timeLimit'
import { type Clock, systemClock } from '@shared/time/clock'
import { createStore } from 'zustand/vanilla'
import { toast, type ToastStore } from '../toasts/toastStore'
import type { ReadableStore } from './readableStore'
import { withoutSecrets } from './withoutSecrets'

export interface SavingState {
  readonly isSaving: boolean
  /** Why the last save failed, in the caller's words. */
  readonly error: string
  /** `done` of the last save, until the next one begins. */
  readonly notice: string
}

export interface SaveOutcome {
  kind: 'success' | 'error'
  message: string
}

export interface SaveOptions {
  /** What people read when it fails. */
  failure?: string | ((cause: unknown) => string)
  /** What people read once it is saved: in `notice`, or in a toast when they have left. A function says it by the answer. */
  done?: string | (() => string)
  /** Names what is saved to people who have left the page: "Account saved.", "Account: …". Without it nobody is told. */
  subject?: string
  /** For pages that tell every outcome in one place: gets it while somebody sees the state, and null before. */
  tell?: (outcome: SaveOutcome | null) => void
  /** `tell` reaches people wherever they are, so no toast is needed once they have left. */
  tellsEverywhere?: boolean
  /** After so long the outcome is unknown. */
  limitMs?: number
  /** Whether the change may have taken effect although it failed. */
  isUnknown?: (cause: unknown) => boolean
  /**
   * Looks whether the change is there, for what is sent without a key. Asked after an unknown outcome, and again
   * before the next attempt. For a new entry it must not take an older one for it.
   */
  hasArrived?: (signal: AbortSignal) => Promise<boolean>
  /** What is sent and must never show: a key, a password. No message repeats it. */
  secrets?: readonly string[]
}

/** The signal ends with the time limit. */
type Write = (signal: AbortSignal) => Promise<unknown>

export interface Saving {
  readonly store: ReadableStore<SavingState>
  /** Resolves with whether it was saved, and never fails. Does nothing while another save goes on. */
  save(write: Write, options?: SaveOptions): Promise<boolean>
  /** Shows what is wrong before anything is sent; an empty text takes the error away. */
  setError(error: string): void
  /** Somebody sees the state. Call the returned function when they leave: toasts tell them from then on. */
  attend(): () => void
}

const LOOK_LIMIT_MS = 5000
const IDLE: SavingState = { isSaving: false, error: '', notice: '' }

const isAborted = (cause: unknown) => cause instanceof DOMException && cause.name === 'AbortError'

function wordingOf(cause: unknown, { failure, secrets = [] }: SaveOptions): string {
  if (typeof failure === 'string') return failure
  const message = failure ? failure(cause) : cause instanceof Error ? cause.message : String(cause)
  return withoutSecrets(message, secrets)
}

/** One save at a time, and what people have to know about it. Screens use `useSaving`. */
export function createSaving(clock: Clock = systemClock, toasts: ToastStore = toast): Saving {
  const store = createStore<SavingState>()(() => IDLE)
  let hasLeft = false
  /** Nobody knows whether the last change has taken effect. */
  let isUnsettled = false

  const look = (hasArrived: SaveOptions['hasArrived']) =>
    hasArrived ? withTimeLimit(clock, LOOK_LIMIT_MS, hasArrived) : Promise.resolve(false)

  /** Whether the last attempt has done already what is asked for now. Whoever asks for something else gets that too. */
  async function hasBeenDone({ hasArrived }: SaveOptions): Promise<boolean> {
    if (!isUnsettled) return false
    const isDone = await look(hasArrived)
    isUnsettled = false
    return isDone
  }

  async function carryOut(write: Write, options: SaveOptions) {
    const { limitMs, isUnknown = () => true, hasArrived } = options
    try {
      await (limitMs ? withTimeLimit(clock, limitMs, write) : write(new AbortController().signal))
    } catch (cause) {
      if (!hasArrived || isAborted(cause) || !isUnknown(cause)) throw cause
      isUnsettled = true
      // It may still be on its way, so only a yes is certain.
      if (!(await look(hasArrived).catch(() => false))) throw cause
      isUnsettled = false
    }
  }

  function settle(outcome: SaveOutcome, { subject, tell, tellsEverywhere }: SaveOptions) {
    const { kind, message } = outcome
    store.setState({ ...IDLE, [kind === 'error' ? 'error' : 'notice']: message })
    if (!message) return
    if (!hasLeft || tellsEverywhere) tell?.(outcome)
    else if (subject) toasts[kind](kind === 'error' ? `${subject}: ${message}` : message)
  }

  return {
    store,
    setError: (error) => store.setState({ error }),
    attend() {
      hasLeft = false
      return () => {
        hasLeft = true
      }
    },
    async save(write, options = {}) {
      if (store.getState().isSaving) return false
      store.setState({ ...IDLE, isSaving: true })
      const { subject, done = subject ? `${subject} saved.` : '', tell } = options
      if (!hasLeft) tell?.(null)
      try {
        if (!(await hasBeenDone(options))) await carryOut(write, options)
        settle({ kind: 'success', message: typeof done === 'string' ? done : done() }, options)
        return true
      } catch (cause) {
        // Whoever ends it on purpose, by signing out for instance, wants to hear no more of it.
        const message = isAborted(cause) ? '' : wordingOf(cause, options)
        settle({ kind: 'error', message }, options)
        return false
      }
    },
  }
}
