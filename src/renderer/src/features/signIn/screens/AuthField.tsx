/*
 * Adapts TextField to forms that want the typed string and not the change event.
 */
import type { ComponentProps } from 'react'
import { TextField } from '@renderer/kit/controls/TextField'

interface AuthFieldProps extends Omit<ComponentProps<typeof TextField>, 'onChange'> {
  onChange(value: string): void
}

/** A field of a form that is the whole page. */
export const AuthField = ({ onChange, ...field }: AuthFieldProps) => (
  <TextField fieldSize="lg" {...field} onChange={({ target }) => onChange(target.value)} />
)

/**
 * The caller's props come last and can replace the defaults; only the label is ruled out, by the
 * type.
 */
export const EmailField = (field: Omit<AuthFieldProps, 'label'>) => (
  <AuthField
    label="Email"
    type="email"
    name="email"
    autoComplete="email"
    placeholder="name@company.com"
    {...field}
  />
)
