import { X } from 'lucide-react'
import type { ReactNode } from 'react'
import { classNames } from './classNames'
import './PanelHeader.css'
import { PanelTool, type PanelToolProps } from './PanelTool'

export interface PanelHeaderProps {
  /** In front of the title: an icon, or the way back. */
  start?: ReactNode
  /** Absent where the title can be edited: that control stands among the children. */
  title?: ReactNode
  /** Says more than a title that may be cut. */
  titleTooltip?: string
  /** A panel within another one has a smaller heading. */
  titleLevel?: 2 | 3
  subtitle?: ReactNode
  /** The button at the end. Absent where the panel stays. */
  close?: Omit<PanelToolProps, 'children'>
  className?: string
  /** What can be done with the panel. */
  children?: ReactNode
}

/** The top of a panel beside a page: what it shows, its tools, and the button that closes it. */
export function PanelHeader({
  start,
  title,
  titleTooltip,
  titleLevel = 2,
  subtitle,
  close,
  className,
  children,
}: PanelHeaderProps) {
  const Heading = `h${titleLevel}` as const
  return (
    <header className={classNames('panel-header', className)}>
      {start}
      {title !== undefined && <Heading title={titleTooltip}>{title}</Heading>}
      {subtitle !== undefined && <span className="panel-header-subtitle">{subtitle}</span>}
      {children}
      {close && (
        <PanelTool {...close}>
          <X />
        </PanelTool>
      )}
    </header>
  )
}
