import type { StoreApi } from 'zustand/vanilla'

/** Resolves as soon as the store's state is as wanted. */
export function until<State>(
  store: Pick<StoreApi<State>, 'getState' | 'subscribe'>,
  isSo: (state: State) => boolean,
): Promise<void> {
  return new Promise((resolve) => {
    if (isSo(store.getState())) return resolve()
    const unsubscribe = store.subscribe((state) => {
      if (!isSo(state)) return
      unsubscribe()
      resolve()
    })
  })
}
