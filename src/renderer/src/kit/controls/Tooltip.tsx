import {
  type KeyboardEvent,
  type ReactNode,
  useEffect,
  useId,
  useLayoutEffect,
  useRef,
  useState,
} from 'react'
import { createPortal } from 'react-dom'
import { pageZoom } from '../lib/pageZoom'
import { classNames } from './classNames'
import { DISABLED } from './pressable'
import './Tooltip.css'
import { placeTooltip, type TooltipPlacement, tooltipMaxWidth } from './tooltipPlacement'

export interface TooltipProps {
  /** Without a text nothing shows. */
  text?: string
  placement?: TooltipPlacement
  className?: string
  children: ReactNode
}

/** Takes away the tooltip that was shown last: the pointer and the keyboard may be at different controls. */
let hideLast = () => {}

/** Explains its children while the pointer is over them or the keyboard is on them. */
export function Tooltip({ text, placement = 'above', className, children }: TooltipProps) {
  const id = useId()
  const anchor = useRef<HTMLSpanElement>(null)
  const [anchorBox, setAnchorBox] = useState<DOMRect | null>(null)
  const shown = Boolean(text) && anchorBox !== null

  const hide = () => setAnchorBox(null)
  function show() {
    // `TitleTooltips` says what it is and why it can't be pressed.
    if (anchor.current?.querySelector(DISABLED)) return
    hideLast()
    hideLast = hide
    setAnchorBox(anchor.current?.getBoundingClientRect() ?? null)
  }
  /** The key that brought the focus here ends here. What opens and takes the focus by itself explains nothing. */
  const showByKey = ({ key }: KeyboardEvent) => (key === 'Tab' || key.startsWith('Arrow')) && show()

  useEffect(() => {
    if (!shown) return
    const hideByKey = ({ key }: { key: string }) => key === 'Escape' && hide()
    document.addEventListener('keydown', hideByKey, true)
    return () => document.removeEventListener('keydown', hideByKey, true)
  }, [shown])

  return (
    <span
      ref={anchor}
      className={classNames('tooltip-anchor', className)}
      aria-describedby={shown ? id : undefined}
      onPointerEnter={show}
      onPointerLeave={hide}
      // Whoever presses knows what it is, and looks at what comes of it.
      onPointerDown={hide}
      onKeyUp={showByKey}
      onBlur={hide}
    >
      {children}
      {shown && <TooltipText id={id} anchor={anchorBox} placement={placement} text={text} />}
    </span>
  )
}

interface TooltipTextProps {
  id?: string
  anchor: DOMRect
  placement: TooltipPlacement
  text?: string
}

/** The tooltip itself. */
export function TooltipText({ id, anchor, placement, text }: TooltipTextProps) {
  const tooltip = useRef<HTMLDivElement>(null)

  useLayoutEffect(() => {
    const element = tooltip.current
    if (!element) return
    const viewport = { width: window.innerWidth, height: window.innerHeight }
    element.style.maxWidth = `${tooltipMaxWidth(anchor, viewport, placement) / pageZoom()}px`
    const size = element.getBoundingClientRect()
    const { left, top } = placeTooltip(anchor, size, viewport, placement)
    element.style.left = `${left / pageZoom()}px`
    element.style.top = `${top / pageZoom()}px`
  }, [anchor, placement, text])

  return createPortal(
    <div ref={tooltip} id={id} role="tooltip" className="tooltip">
      {text}
    </div>,
    document.body,
  )
}
