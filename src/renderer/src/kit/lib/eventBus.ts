/** Passes every event on to everybody who listens, in the order in which they came to listen. */
export interface EventBus<Event> {
  /** Returns a function that ends the listening. */
  listen(listener: (event: Event) => void): () => void
  dispatch(event: Event): void
}

/** The tag names the bus in the log when a listener fails; the others still hear the event. */
export function createEventBus<Event>(tag: string): EventBus<Event> {
  const listeners = new Set<{ hear(event: Event): void }>()
  return {
    listen(hear) {
      const entry = { hear }
      listeners.add(entry)
      return () => void listeners.delete(entry)
    },
    dispatch(event) {
      for (const entry of new Set(listeners)) {
        try {
          if (listeners.has(entry)) entry.hear(event)
        } catch (error) {
          console.warn(`[${tag}] listener error`, error)
        }
      }
    },
  }
}
