/*
 * Wraps TextField for a deployment's address and passes the text on as typed, without checking its
 * shape.
 */
import type { ComponentProps } from 'react'
import { TextField } from '@renderer/kit/controls/TextField'

/**
 * Callers may set these states only. The label, size and input hints come after the spread, so
 * they win over it.
 */
interface DeploymentAddressFieldProps extends Pick<
  ComponentProps<typeof TextField>,
  'error' | 'autoFocus' | 'disabled' | 'readOnly'
> {
  value: string
  onChange: (value: string) => void
}

/** Where people type the address of a deployment. */
export const DeploymentAddressField = ({ onChange, ...field }: DeploymentAddressFieldProps) => (
  <TextField
    {...field}
    label="Loomwell URL"
    fieldSize="lg"
    name="url"
    inputMode="url"
    autoComplete="url"
    autoCapitalize="none"
    spellCheck={false}
    placeholder="loomwell.yourcompany.com"
    onChange={({ target }) => onChange(target.value)}
  />
)
