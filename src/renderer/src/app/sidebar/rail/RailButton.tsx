import { type MouseEvent, type ReactNode, type Ref } from 'react'
import { classNames } from '@renderer/kit/controls/classNames'
import { IconButton } from '@renderer/kit/controls/IconButton'
import { Tooltip } from '@renderer/kit/controls/Tooltip'

interface RailButtonProps {
  ref?: Ref<HTMLButtonElement>
  /** What the button leads to. */
  tooltip: string
  /** What it is called where the tooltip does not say enough. */
  label?: string
  /** What it leads to is on screen; left out where it leads to no page. */
  isActive?: boolean
  onClick(event: MouseEvent): void
  onContextMenu?(event: MouseEvent): void
  children: ReactNode
}

/** An icon of the rail. */
export const RailButton = ({ tooltip, label = tooltip, isActive, ...button }: RailButtonProps) => (
  <Tooltip text={tooltip} placement="right">
    <IconButton
      {...button}
      variant="borderless"
      className={classNames('rail-button', isActive && 'rail-button--active')}
      aria-label={label}
      aria-pressed={isActive}
    />
  </Tooltip>
)
