import type { ComponentProps } from 'react'
import { classNames } from './classNames'
import './StatusPill.css'

export interface StatusPillProps extends ComponentProps<'span'> {
  /** "caution": something is left to do; "warn": it fails; "off": no more. */
  tone?: 'good' | 'caution' | 'warn' | 'neutral' | 'off'
}

export function StatusPill({ tone = 'neutral', className, ...attributes }: StatusPillProps) {
  return (
    <span
      {...attributes}
      className={classNames('status-pill', `status-pill--${tone}`, className)}
    />
  )
}
