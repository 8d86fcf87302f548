import { useEffect, useRef } from 'react'
import { pressable } from '@renderer/kit/controls/pressable'

/** Nobody gives others what they may not do themselves. */
export const OUTSIDE_OWN_RIGHTS = 'You can only grant what you may do yourself.'

interface BulkCapabilityControlProps {
  /** The capabilities that it switches all at once. */
  keys: readonly string[]
  value: readonly string[]
  label: string
  ariaLabel?: string
  waiting: boolean
  onChange(value: readonly string[]): void
}

/** Ticked when all are granted, half ticked when some are. */
export function BulkCapabilityControl(props: BulkCapabilityControlProps) {
  const { keys, value, label, ariaLabel, waiting, onChange } = props
  const box = useRef<HTMLInputElement>(null)
  const missing = keys.filter((key) => !value.includes(key))
  const hasAll = keys.length > 0 && missing.length === 0
  const isMixed = missing.length > 0 && missing.length < keys.length
  useEffect(() => {
    if (box.current) box.current.indeterminate = isMixed
  }, [isMixed])

  return (
    <label className="bulk-capabilities">
      <span>{label}</span>
      <input
        ref={box}
        type="checkbox"
        aria-label={ariaLabel}
        checked={hasAll}
        onChange={() =>
          onChange(hasAll ? value.filter((key) => !keys.includes(key)) : [...value, ...missing])
        }
        {...pressable({ disabled: keys.length === 0 && OUTSIDE_OWN_RIGHTS, waiting })}
      />
    </label>
  )
}
