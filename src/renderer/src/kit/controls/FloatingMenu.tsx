import {
  type ComponentProps,
  createContext,
  type KeyboardEvent,
  type ReactNode,
  use,
  useEffect,
  useRef,
} from 'react'
import { createPortal } from 'react-dom'
import { classNames } from './classNames'
import { pressable, type Pressable } from './pressable'
import './FloatingMenu.css'
import { itemStartingWith } from './menuKeys'
import { itemReachedBy } from './rovingFocus'
import { type FloatingLayerOptions, useFloatingLayer } from './useFloatingLayer'

export interface FloatingMenuProps extends FloatingLayerOptions {
  label: string
  /** All but a `menu` hold plain buttons. */
  role?: 'menu' | 'group' | 'toolbar'
  className?: string
  children: ReactNode
}

interface MenuContextValue {
  itemRole?: 'menuitem'
  choose: (onSelect: () => void) => void
}

/** Of entries that exclude each other. */
const CHOSEN = '[role="menuitemradio"][aria-checked="true"]'

const MenuContext = createContext<MenuContextValue>({ choose: (onSelect) => onSelect() })

/**
 * A menu over the page. Mount it to open it. It closes on Escape, on a press elsewhere, when the
 * focus leaves it, and before a chosen entry runs.
 */
export function FloatingMenu({
  label,
  role = 'menu',
  className,
  children,
  ...layer
}: FloatingMenuProps) {
  const menu = useRef<HTMLDivElement>(null)
  const { closeAndReturn, closeOnLeaving } = useFloatingLayer(menu, layer)

  /** Until an entry can be chosen, the menu itself has the focus. */
  const hasEntered = useRef(false)
  useEffect(() => {
    if (hasEntered.current) return
    const entries = buttonsOf(menu.current)
    const start = entries.find((entry) => entry.matches(CHOSEN)) ?? entries[0]
    ;(start ?? menu.current)?.focus({ preventScroll: true })
    hasEntered.current = start !== undefined
  })

  function moveByKey(event: KeyboardEvent) {
    // The focus goes on from the anchor, not from the end of the document where the menu stands.
    if (event.key === 'Tab') return closeAndReturn()
    const buttons = buttonsOf(menu.current)
    const current = buttons.find((button) => button === document.activeElement)
    const isLetter = event.key.length === 1 && event.key !== ' ' && current !== undefined
    const hasModifier = event.ctrlKey || event.metaKey || event.altKey
    const next =
      isLetter && !hasModifier
        ? itemStartingWith(event.key, buttons, current)
        : itemReachedBy(event, buttons, current, 'vertical')
    if (!next) return
    event.preventDefault()
    next.focus()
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
      tabIndex={-1}
      onKeyDown={moveByKey}
      onBlur={closeOnLeaving}
    >
      <MenuContext value={context}>{children}</MenuContext>
    </div>,
    document.body,
  )
}

export interface FloatingMenuItemProps
  extends Pressable, Omit<ComponentProps<'button'>, 'onSelect' | keyof Pressable> {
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
  disabled,
  waiting,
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
      {...pressable({ disabled, waiting })}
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
