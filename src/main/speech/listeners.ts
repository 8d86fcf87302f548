/**
 * Passes each `tell` to the registered listeners in order of registration, and `add` returns the
 * function that removes that one registration.
 */
export interface Listeners<Params extends unknown[]> {
  add(listener: (...params: Params) => void): () => void
  tell(...params: Params): void
}

/** Each registration is its own, and one that fails keeps none from hearing. */
export function createListeners<Params extends unknown[]>(tag: string): Listeners<Params> {
  const registered = new Set<{ listener: (...params: Params) => void }>()
  return {
    add(listener) {
      const entry = { listener }
      registered.add(entry)
      return () => void registered.delete(entry)
    },
    tell(...params) {
      // Loops over a copy, so listeners added during a call wait for the next one.
      for (const { listener } of Array.from(registered)) {
        try {
          listener(...params)
        } catch (error) {
          console.error(`[${tag}] a listener failed`, error)
        }
      }
    },
  }
}
