import { createStore } from 'zustand/vanilla'
import { nextFrame } from './nextFrame'
import type { ReadableStore } from './readableStore'

export interface FrameStore<State> {
  /** What the screen shows. */
  readonly store: ReadableStore<State>
  /** The state as far as it has come, whether or not it is shown yet. */
  now(): State
  /** Shows the new state at once. */
  change(update: (state: State) => State): void
  /** For what comes many times a second: it is shown with the next frame of the display. */
  changeSoon(update: (state: State) => State): void
}

/** A store whose streamed words never draw the screen more often than the display shows it. */
export function createFrameStore<State extends object>(
  initial: State,
  schedule: (run: () => void) => () => void = nextFrame,
): FrameStore<State> {
  const store = createStore<State>(() => initial)
  let state = initial
  let cancelFrame: (() => void) | null = null

  function show() {
    cancelFrame?.()
    cancelFrame = null
    if (state !== store.getState()) store.setState(state, true)
  }

  return {
    store,
    now: () => state,
    change(update) {
      state = update(state)
      show()
    },
    changeSoon(update) {
      state = update(state)
      cancelFrame ??= schedule(show)
    },
  }
}
