import type { StoreApi } from 'zustand/vanilla'

/** A store as others see it: its owner alone changes it. */
export type ReadableStore<State> = Omit<StoreApi<State>, 'setState'>
