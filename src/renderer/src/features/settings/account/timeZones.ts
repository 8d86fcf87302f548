import { useEffect, useState } from 'react'
import type { ComboBoxOption } from '@renderer/kit/controls/comboBoxOptions'
import { whenIdle } from '@renderer/kit/lib/whenIdle'

/** "GMT+1": what the clocks there say now. */
function offsetOf(timeZone: string): string {
  try {
    const format = new Intl.DateTimeFormat('en-US', { timeZone, timeZoneName: 'shortOffset' })
    return format.formatToParts().find(({ type }) => type === 'timeZoneName')?.value ?? ''
  } catch {
    return '' // Some platforms list zones that they cannot format.
  }
}

const optionFor = (zone: string): ComboBoxOption => ({
  value: zone,
  label: zone,
  keywords: zone.replaceAll('_', ' '),
})

let zones: readonly ComboBoxOption[] | null = null
const listZones = () =>
  (zones ??= (Intl.supportedValuesOf?.('timeZone') ?? []).map((zone) => optionFor(zone)))

/** Offsets take a while for four hundred zones, so they come when nothing else is to be done. */
let hasOffsets = false
function addOffsets() {
  zones = listZones().map((option) => ({ ...option, hint: offsetOf(option.value) }))
  hasOffsets = true
  return zones
}

/**
 * The zone of the server first, as far as it is known, then all others, with a saved one that the platform does not
 * know.
 */
export function useTimeZones(chosen: string, serverZone: string | null): readonly ComboBoxOption[] {
  const [listed, setListed] = useState(listZones)
  useEffect(() => (hasOffsets ? undefined : whenIdle(() => setListed(addOffsets()))), [])

  const isKnown = !chosen || listed.some(({ value }) => value === chosen)
  return [
    {
      value: '',
      label: serverZone ? `Server timezone (${serverZone})` : 'Server timezone',
      keywords: 'default server',
    },
    ...listed,
    ...(isKnown ? [] : [optionFor(chosen)]),
  ]
}
