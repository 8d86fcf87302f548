import { useEffect } from 'react'
import { startOnceSeen } from './firstScreen'
import type { Startable } from '@shared/startable'

/**
 * Keeps something running as long as the component is shown:
 * `const inbox = useStarted(useMemo(() => createInboxList(connection), [connection]))`
 */
export function useStarted<Value extends Startable | null>(value: Value): Value {
  useEffect(() => (value ? startOnceSeen(value) : undefined), [value])
  return value
}
