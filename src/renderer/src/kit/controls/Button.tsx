import type { ComponentProps } from 'react'
import './Button.css'
import { classNames } from './classNames'
import { pressable, type Pressable } from './pressable'
import { Spinner } from './Spinner'

export type ButtonVariant =
  | 'primary'
  | 'neutral'
  | 'secondary'
  | 'ghost'
  | 'danger'
  | 'affirmative'
  | 'dangerOutline'
  | 'link'
  | 'plain'

export type ButtonSize = 'xs' | 'sm' | 'md' | 'lg'

interface ButtonLook {
  variant?: ButtonVariant
  /** Has no effect on `plain`, which takes its size from its surroundings. */
  size?: ButtonSize
  /** Takes the full width. */
  block?: boolean
  className?: string
}

export interface ButtonProps
  extends ButtonLook, Pressable, Omit<ComponentProps<'button'>, keyof Pressable> {
  /** Shows that the action is running and keeps it from being started twice. */
  loading?: boolean
}

/** The classes of a button, for links and other elements that look like one. */
export function buttonClassName({
  variant = 'secondary',
  size = 'sm',
  block = false,
  className,
}: ButtonLook = {}): string {
  return classNames(
    'button',
    `button--${variant}`,
    variant !== 'plain' && `button--${size}`,
    block && 'button--block',
    className,
  )
}

export function Button({
  variant,
  size,
  block,
  className,
  loading = false,
  waiting = false,
  disabled,
  type = 'button',
  children,
  ...attributes
}: ButtonProps) {
  return (
    <button
      {...attributes}
      type={type}
      className={buttonClassName({ variant, size, block, className })}
      aria-busy={loading || attributes['aria-busy']}
      {...pressable({ disabled: !loading && disabled, waiting: loading || waiting })}
    >
      {loading && <Spinner />}
      {children}
    </button>
  )
}
