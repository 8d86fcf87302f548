import type { ComponentProps } from 'react'
import { classNames } from './classNames'
import { pressable, type Pressable } from './pressable'
import './IconButton.css'

export interface IconButtonProps
  extends Pressable, Omit<ComponentProps<'button'>, keyof Pressable> {
  variant?: 'default' | 'danger' | 'borderless'
  /** A named size, or width and height in pixels. */
  size?: 'xs' | 'sm' | 'md' | number
}

/** A square button that shows only an icon; name it with `aria-label`. */
export function IconButton({
  variant = 'default',
  size = 'md',
  type = 'button',
  className,
  style,
  disabled,
  waiting,
  ...attributes
}: IconButtonProps) {
  const hasNamedSize = typeof size === 'string'
  return (
    <button
      {...attributes}
      type={type}
      className={classNames(
        'icon-button',
        `icon-button--${variant}`,
        hasNamedSize && `icon-button--${size}`,
        className,
      )}
      style={hasNamedSize ? style : { width: size, height: size, ...style }}
      {...pressable({ disabled, waiting })}
    />
  )
}
