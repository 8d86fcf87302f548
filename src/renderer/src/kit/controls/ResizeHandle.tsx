import type { KeyboardEvent, PointerEvent } from 'react'
import { classNames } from './classNames'
import './ResizeHandle.css'

interface ResizeHandleProps {
  label: string
  className: string
  onResizeStart(event: PointerEvent<HTMLElement>): void
  onResizeByKey(event: KeyboardEvent): void
}

/** The edge of a panel, to drag or to move with the arrow keys. Its place gives it its size. */
export const ResizeHandle = ({
  label,
  className,
  onResizeStart,
  onResizeByKey,
}: ResizeHandleProps) => (
  <button
    type="button"
    className={classNames('resize-handle', className)}
    aria-label={label}
    title={label}
    aria-keyshortcuts="ArrowLeft ArrowRight"
    onPointerDown={onResizeStart}
    onKeyDown={onResizeByKey}
  />
)
