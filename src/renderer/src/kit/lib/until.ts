import type { ReadableStore } from './readableStore'

/** Resolves as soon as the store's state is as wanted. */
export function until<State>(
  store: ReadableStore<State>,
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
