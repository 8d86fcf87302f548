import { useState } from 'react'
import { localValues } from '@renderer/kit/lib/storedValues'
import { DESTINATIONS, type DestinationId } from './destinations'

const PINS_KEY = 'loomwell.applicationRail.pins.v1'

const FIXED_PINS: readonly DestinationId[] = ['inbox', 'chat', 'files']
/** Those that everybody starts with stand above the menu, further ones below it. */
const DEFAULT_PINS: readonly DestinationId[] = [...FIXED_PINS, 'calendar', 'recordings']

export const isFixedPin = (id: DestinationId) => FIXED_PINS.includes(id)
export const isDefaultPin = (id: DestinationId) => DEFAULT_PINS.includes(id)

export const parsePins = (stored: unknown): readonly DestinationId[] =>
  Array.isArray(stored)
    ? DESTINATIONS.map(({ id }) => id).filter((id) => isFixedPin(id) || stored.includes(id))
    : DEFAULT_PINS

/** The destinations that a person keeps on the rail, on every deployment. */
export function useRailPins() {
  const [pins, setPins] = useState(() => parsePins(localValues.readJson(PINS_KEY)))
  return {
    pins,
    togglePin(id: DestinationId) {
      const next = pins.includes(id) ? pins.filter((pin) => pin !== id) : [...pins, id]
      localValues.writeJson(PINS_KEY, next)
      setPins(next)
    },
  }
}
