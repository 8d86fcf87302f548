/*
 * Keeps whether a menu is open and gives the button's element to the menu as its anchor. Pressing
 * the button flips that state, while the menu's own `onClose` can only set it to closed. The
 * entries are mounted only while the menu is open, and one label names both the button and the
 * menu.
 */
import { type ReactNode, useRef, useState } from 'react'
import { FloatingMenu } from './FloatingMenu'
import type { FloatingMenuPlacement } from './floatingPlacement'
import { IconButton, type IconButtonProps } from './IconButton'
import { Tooltip } from './Tooltip'

/**
 * `className` goes on to the button, `menuClassName` to the menu. The variant can't be chosen,
 * since the button is always borderless.
 */
interface MenuButtonProps extends Pick<
  IconButtonProps,
  'size' | 'className' | 'disabled' | 'waiting'
> {
  label: string
  menuClassName?: string
  placement?: FloatingMenuPlacement
  /** Shows beside the button as long as its menu is closed. */
  tooltip?: string
  icon: ReactNode
  /** The entries of the menu. */
  children: ReactNode
}

/** A button that opens a menu, and closes it again. */
export function MenuButton({
  label,
  menuClassName,
  placement,
  tooltip,
  icon,
  children,
  ...button
}: MenuButtonProps) {
  const anchor = useRef<HTMLButtonElement>(null)
  const [isOpen, setIsOpen] = useState(false)
  return (
    <>
      <Tooltip text={isOpen ? undefined : tooltip} placement="right">
        <IconButton
          {...button}
          ref={anchor}
          variant="borderless"
          aria-label={label}
          aria-haspopup="menu"
          aria-expanded={isOpen}
          onClick={() => setIsOpen(!isOpen)}
        >
          {icon}
        </IconButton>
      </Tooltip>
      {isOpen && (
        <FloatingMenu
          label={label}
          anchorRef={anchor}
          placement={placement}
          className={menuClassName}
          onClose={() => setIsOpen(false)}
        >
          {children}
        </FloatingMenu>
      )}
    </>
  )
}
