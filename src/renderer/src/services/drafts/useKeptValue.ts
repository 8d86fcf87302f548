import type { Check } from '@shared/json/checks'
import { useEffect, useMemo, useState } from 'react'
import type { Connection } from '../session/connection'
import { keptValuesOf } from './keptValues'

/**
 * What somebody has typed in a form and not saved, also before the program ended: undefined until it is known,
 * null when there is nothing.
 */
export function useKeptValue<Value>(
  connection: Connection,
  kind: string,
  id: string,
  isValue: Check<Value>,
): [value: Value | null | undefined, keep: (value: Value | null) => void] {
  const kept = useMemo(() => keptValuesOf(connection, kind, isValue), [connection, kind, isValue])
  const [value, setValue] = useState<Value | null>()
  useEffect(() => {
    let isShown = true
    void kept.read(id).then((found) => isShown && setValue(found.at(-1) ?? null))
    return () => {
      isShown = false
    }
  }, [kept, id])

  return [
    value,
    (next) => {
      setValue(next)
      kept.keep(id, next)
    },
  ]
}
