import { useState } from 'react'
import { localValues } from '@renderer/kit/lib/storedValues'
import { DESTINATIONS } from './destinations'

const PINS_KEY = 'loomwell.applicationRail.pins.v1'

/** The destinations on the rail, by their paths. */
export const parsePins = (stored: unknown): readonly string[] =>
  DESTINATIONS.filter(
    ({ path, rail }) =>
      rail === 'always' || (Array.isArray(stored) ? stored.includes(path) : rail === 'at-first'),
  ).map(({ path }) => path)

/** The destinations that a person keeps on the rail, on every deployment. */
export function useRailPins() {
  const [pins, setPins] = useState(() => parsePins(localValues.readJson(PINS_KEY)))
  return {
    pins,
    togglePin(path: string) {
      const next = pins.includes(path) ? pins.filter((pin) => pin !== path) : [...pins, path]
      localValues.writeJson(PINS_KEY, next)
      setPins(next)
    },
  }
}
