import { useId } from 'react'
import { Select, type SelectProps } from '@renderer/kit/controls/Select'

interface FormSelectProps<Value extends string> extends SelectProps<Value> {
  label: string
}

/** A choice below its label. `aria-label` says more where the label is short. */
export function FormSelect<Value extends string>({ label, ...select }: FormSelectProps<Value>) {
  const id = useId()
  return (
    <div className="field">
      <label className="field-label" htmlFor={id}>
        {label}
      </label>
      <Select {...select} id={id} />
    </div>
  )
}
