import { useEffect } from 'react'
import { onceSeen } from './firstScreen'
import type { Startable } from '@shared/startable'

/**
 * Keeps something running as long as the component is shown:
 * `const inbox = useStarted(useMemo(() => createInboxList(connection), [connection]))`
 */
export function useStarted<Value extends Startable | null>(value: Value): Value {
  useEffect(() => (value ? onceSeen(() => value.start()) : undefined), [value])
  return value
}
