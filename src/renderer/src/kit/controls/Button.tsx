import type { ComponentProps, MouseEvent } from 'react'
import './Button.css'
import { classNames } from './classNames'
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

export interface ButtonProps extends ButtonLook, ComponentProps<'button'> {
  /** Shows that the action is running and keeps it from being started twice. The focus stays on the button. */
  loading?: boolean
  /** Not now, but perhaps soon: unlike with `disabled`, the focus stays on the button. */
  waiting?: boolean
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

function ignorePress(event: MouseEvent) {
  event.preventDefault()
  event.stopPropagation()
}

/** A disabled button would lose the focus. */
const WAITING = { 'aria-disabled': true, onClick: ignorePress }
const RUNNING = { ...WAITING, 'aria-busy': true }

export function Button({
  variant,
  size,
  block,
  className,
  loading = false,
  waiting = false,
  disabled = false,
  type = 'button',
  children,
  ...attributes
}: ButtonProps) {
  return (
    <button
      {...attributes}
      type={type}
      className={buttonClassName({ variant, size, block, className })}
      {...(loading ? RUNNING : waiting ? WAITING : { disabled })}
    >
      {loading && <Spinner />}
      {children}
    </button>
  )
}
