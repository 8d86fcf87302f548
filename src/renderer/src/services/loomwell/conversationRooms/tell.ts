/** Tells those who listen now: who leaves meanwhile is left alone, who joins is not told. */
export function tell<Listener>(
  listeners: ReadonlySet<Listener>,
  run: (listener: Listener) => void,
) {
  for (const listener of new Set(listeners)) if (listeners.has(listener)) run(listener)
}
