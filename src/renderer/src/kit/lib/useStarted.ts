import { useEffect } from 'react'

/** Whatever goes on by itself: it begins with `start`, and the returned function ends it. */
export interface Startable {
  start(): () => void
}

/**
 * Keeps something running as long as the component is shown:
 * `const inbox = useStarted(useMemo(() => createInboxList(connection), [connection]))`
 */
export function useStarted<Value extends Startable | null>(value: Value): Value {
  useEffect(() => value?.start(), [value])
  return value
}
