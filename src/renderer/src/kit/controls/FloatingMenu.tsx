import {
  type ComponentProps,
  createContext,
  type FocusEvent,
  type KeyboardEvent,
  type ReactNode,
  type RefObject,
  use,
  useEffect,
  useEffectEvent,
  useRef,
} from 'react'
import { createPortal } from 'react-dom'
import { classNames } from './classNames'
import './FloatingMenu.css'
import type { FloatingMenuPlacement } from './floatingPlacement'
import { itemReachedBy } from './rovingFocus'
import { useFloatingPlacement } from './useFloatingPlacement'
import { usePressOutside } from './usePressOutside'

export interface FloatingMenuProps {
  label: string
  /** What opened the menu: it toggles the menu itself and gets the focus back. */
  anchorRef: RefObject<HTMLElement | null>
  /** Stands at this point of the window instead of at the anchor. */
  at?: { x: number; y: number }
  placement?: FloatingMenuPlacement
  /** A `group` holds plain buttons. */
  role?: 'menu' | 'group'
  className?: string
  onClose: () => void
  children: ReactNode
}

interface MenuContextValue {
  itemRole?: 'menuitem'
  choose: (onSelect: () => void) => void
}

const MenuContext = createContext<MenuContextValue>({ choose: (onSelect) => onSelect() })

/**
 * A menu over the page. Mount it to open it. It closes on Escape, on a press elsewhere, when the
 * focus leaves it, and before a chosen entry runs.
 */
export function FloatingMenu({
  label,
  anchorRef,
  at,
  placement = 'below',
  role = 'menu',
  className,
  onClose,
  children,
}: FloatingMenuProps) {
  const menu = useRef<HTMLDivElement>(null)
  useFloatingPlacement(menu, anchorRef, placement, at)
  usePressOutside(true, [menu, anchorRef], onClose)

  function closeAndReturn() {
    onClose()
    anchorRef.current?.focus()
  }
  useEscape(closeAndReturn)

  useEffect(() => {
    buttonsOf(menu.current)[0]?.focus({ preventScroll: true })
  }, [])

  function moveByKey(event: KeyboardEvent) {
    // The focus goes on from the anchor, not from the end of the document where the menu stands.
    if (event.key === 'Tab') return closeAndReturn()
    const buttons = buttonsOf(menu.current)
    const current = buttons.find((button) => button === document.activeElement)
    const next = itemReachedBy(event.key, buttons, current, 'vertical')
    if (!next) return
    event.preventDefault()
    next.focus()
  }

  function closeOnLeaving({ relatedTarget }: FocusEvent) {
    if (!(relatedTarget instanceof Node)) return
    if (!menu.current?.contains(relatedTarget) && !anchorRef.current?.contains(relatedTarget)) {
      onClose()
    }
  }

  const context: MenuContextValue = {
    itemRole: role === 'menu' ? 'menuitem' : undefined,
    choose(onSelect) {
      closeAndReturn()
      onSelect()
    },
  }

  return createPortal(
    <div
      ref={menu}
      className={classNames('floating-menu', className)}
      role={role}
      aria-label={label}
      onKeyDown={moveByKey}
      onBlur={closeOnLeaving}
    >
      <MenuContext value={context}>{children}</MenuContext>
    </div>,
    document.body,
  )
}

export interface FloatingMenuItemProps extends Omit<ComponentProps<'button'>, 'onSelect'> {
  icon?: ReactNode
  danger?: boolean
  /** Runs after the menu has closed and the focus is back on its anchor. */
  onSelect: () => void
}

export function FloatingMenuItem({
  icon,
  danger = false,
  onSelect,
  className,
  children,
  ...attributes
}: FloatingMenuItemProps) {
  const { itemRole, choose } = use(MenuContext)
  return (
    <button
      type="button"
      role={itemRole}
      tabIndex={-1}
      {...attributes}
      className={classNames(
        'floating-menu-item',
        danger && 'floating-menu-item--danger',
        className,
      )}
      onClick={() => choose(onSelect)}
    >
      {icon}
      <span className="floating-menu-item-label">{children}</span>
    </button>
  )
}

export function FloatingMenuLabel({ children }: { children: ReactNode }) {
  return <div className="floating-menu-label">{children}</div>
}

export function FloatingMenuSeparator() {
  return <hr className="floating-menu-separator" />
}

function buttonsOf(menu: HTMLElement | null): HTMLButtonElement[] {
  return [...(menu?.querySelectorAll('button') ?? [])].filter((button) => !button.disabled)
}

/** Takes every Escape of the window, wherever the focus is, before a dialog or page below can. */
function useEscape(onEscape: () => void) {
  const handleKey = useEffectEvent((event: globalThis.KeyboardEvent) => {
    if (event.key !== 'Escape') return
    event.preventDefault()
    event.stopPropagation()
    onEscape()
  })
  useEffect(() => {
    const listen = (event: globalThis.KeyboardEvent) => handleKey(event)
    document.addEventListener('keydown', listen, true)
    return () => document.removeEventListener('keydown', listen, true)
  }, [])
}
