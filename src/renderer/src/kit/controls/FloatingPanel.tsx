import {
  createContext,
  type KeyboardEvent,
  type ReactNode,
  type RefObject,
  use,
  useEffect,
  useRef,
} from 'react'
import { createPortal } from 'react-dom'
import { classNames } from './classNames'
import './FloatingMenu.css'
import { itemReachedBy } from './rovingFocus'
import { type FloatingLayerOptions, useFloatingLayer } from './useFloatingLayer'

export interface FloatingPanelProps extends FloatingLayerOptions {
  /** What the panel is called; one that only holds a list leaves the name to it. */
  label?: string
  className?: string
  /** A panel that the pointer opens leaves the focus where it is. */
  takesFocus?: boolean
  children: ReactNode
}

/** A panel that another one opens belongs to it: a press in the inner one does not close the outer one. */
const OuterPanel = createContext<RefObject<HTMLElement | null> | null>(null)

const REACHABLE =
  ':is(button, input, select, textarea, a[href], [tabindex="0"]):not(:disabled, [tabindex="-1"])'

/** Any controls over the page, beside what opened them. Mount it to open it. */
export function FloatingPanel({
  label,
  className,
  takesFocus = true,
  children,
  ...layer
}: FloatingPanelProps) {
  const panel = useRef<HTMLDivElement>(null)
  const outer = use(OuterPanel)
  const { closeAndReturn, closeOnLeaving } = useFloatingLayer(panel, layer)

  useEffect(() => {
    if (takesFocus) (reachable(panel.current)[0] ?? panel.current)?.focus({ preventScroll: true })
  }, [takesFocus])

  /** Arrow keys lead from button to button, since most panels look like a menu; down also from a search. */
  function moveByArrow(event: KeyboardEvent) {
    const buttons = reachable(panel.current).filter(({ tagName }) => tagName === 'BUTTON')
    const current = buttons.find((button) => button === document.activeElement)
    const leavesSearch =
      event.key === 'ArrowDown' && document.activeElement?.matches('.search-field input')
    if (event.defaultPrevented || !(current || leavesSearch)) return
    const next = itemReachedBy(event, buttons, current, 'vertical')
    if (!next) return
    event.preventDefault()
    next.focus()
  }

  /** The focus goes on from the anchor, not from the end of the document where the panel stands. */
  function moveByKey(event: KeyboardEvent) {
    if (event.key !== 'Tab') return moveByArrow(event)
    event.stopPropagation()
    const all = reachable(panel.current)
    if (document.activeElement !== (event.shiftKey ? all[0] : all.at(-1))) return
    if (event.shiftKey) event.preventDefault()
    closeAndReturn()
  }

  return createPortal(
    <div
      ref={panel}
      className={classNames('floating-menu', className)}
      role={label && 'dialog'}
      aria-label={label}
      tabIndex={-1}
      onKeyDown={moveByKey}
      onBlur={closeOnLeaving}
    >
      <OuterPanel value={panel}>{children}</OuterPanel>
    </div>,
    outer?.current ?? document.body,
  )
}

const reachable = (panel: HTMLElement | null): HTMLElement[] => [
  ...(panel?.querySelectorAll<HTMLElement>(REACHABLE) ?? []),
]
