import type { Unsubscribe } from './host'

export interface Listeners<Params extends unknown[]> {
  add(listener: (...params: Params) => void): Unsubscribe
  emit(...params: Params): void
}

/** Each registration is its own, also of the same function; one that fails keeps none from hearing. */
export function createListeners<Params extends unknown[]>(): Listeners<Params> {
  const registered = new Set<{ listener: (...params: Params) => void }>()
  return {
    add(listener) {
      const entry = { listener }
      registered.add(entry)
      return () => void registered.delete(entry)
    },
    emit(...params) {
      for (const { listener } of Array.from(registered)) {
        try {
          listener(...params)
        } catch (error) {
          console.error('[desktop-host] a listener failed:', error)
        }
      }
    },
  }
}
