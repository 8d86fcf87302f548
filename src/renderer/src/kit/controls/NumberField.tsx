import { type ComponentProps, useState } from 'react'
import { TextField } from './TextField'

interface NumberFieldProps extends Omit<
  ComponentProps<typeof TextField>,
  'type' | 'value' | 'onChange' | 'min' | 'max'
> {
  /** Null for none yet. */
  value: number | null
  min: number
  max?: number
  /** Gets whole numbers within the bounds, and nothing else. */
  onChange(value: number): void
}

/** Takes a whole number. While it is typed the field shows what was typed, be it empty or not a number yet. */
export function NumberField({
  value,
  min,
  max = Number.MAX_SAFE_INTEGER,
  onChange,
  onBlur,
  ...attributes
}: NumberFieldProps) {
  const [typed, setTyped] = useState<string | null>(null)

  function take(text: string) {
    setTyped(text)
    const number = text.trim() ? Number(text) : NaN
    if (Number.isInteger(number) && number >= min && number <= max) onChange(number)
  }
  return (
    <TextField
      {...attributes}
      type="number"
      min={min}
      max={max === Number.MAX_SAFE_INTEGER ? undefined : max}
      step={1}
      value={typed ?? value ?? ''}
      onChange={({ target }) => take(target.value)}
      onBlur={(event) => {
        setTyped(null)
        onBlur?.(event)
      }}
    />
  )
}
