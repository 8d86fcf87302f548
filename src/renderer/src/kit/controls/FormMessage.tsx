import type { ComponentProps } from 'react'
import { classNames } from './classNames'
import './FormMessage.css'

/** The line of a form that says what went wrong, or that it went well. Give it a `role` where it must be announced. */
export function FormMessage({
  tone = 'danger',
  className,
  ...attributes
}: ComponentProps<'p'> & { tone?: 'danger' | 'ok' | 'neutral' }) {
  return (
    <p {...attributes} className={classNames('form-message', `form-message--${tone}`, className)} />
  )
}
