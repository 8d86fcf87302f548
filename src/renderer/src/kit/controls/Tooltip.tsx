import type { ReactNode } from 'react'
import { classNames } from './classNames'
import './Tooltip.css'
import type { TooltipPlacement } from './tooltipPlacement'

export interface TooltipProps {
  /** Without a text nothing shows. */
  text?: string
  placement?: TooltipPlacement
  className?: string
  children: ReactNode
}

/** Explains its children while the pointer rests on them or the keyboard is on them: `Tooltips` shows the text. */
export const Tooltip = ({ text, placement, className, children }: TooltipProps) => (
  <span
    className={classNames('tooltip-anchor', className)}
    data-tooltip={text || undefined}
    data-tooltip-placement={placement}
  >
    {children}
  </span>
)
