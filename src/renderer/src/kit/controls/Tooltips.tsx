import { useEffect, useLayoutEffect, useRef, useState } from 'react'
import { createPortal } from 'react-dom'
import { pageZoom } from '../lib/pageZoom'
import { DISABLED } from './pressable'
import { placeTooltip, type TooltipPlacement, tooltipMaxWidth } from './tooltipPlacement'

interface ShownTooltip {
  anchor: DOMRect
  text: string
  placement: TooltipPlacement
  /** It answers a press, so that it is read out wherever the focus is. */
  isAnswer: boolean
}

/** Long enough that nothing shows on the way across a list. */
const REST_MS = 500

/** The title of a frame is its name, and the browser shows none. */
const EXPLAINED = `[data-tooltip], [title]:not(iframe), ${DISABLED}`

/**
 * Explains whatever the pointer rests on or the keyboard has come to: by the text of its `Tooltip`, by its `title`, in
 * place of the browser's own, and by why it can't be pressed. The last one shows at once when somebody tries to.
 */
export function Tooltips() {
  const [shown, setShown] = useState<ShownTooltip | null>(null)
  useEffect(() => watchPage(setShown), [])
  return shown && <TooltipText {...shown} />
}

function TooltipText({ anchor, placement, text, isAnswer }: ShownTooltip) {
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
    <div role={isAnswer ? 'alert' : undefined}>
      <div ref={tooltip} role="tooltip" className="tooltip">
        {text}
      </div>
    </div>,
    document.body,
  )
}

function watchPage(show: (tooltip: ShownTooltip | null) => void): () => void {
  let explained: Element | null = null
  let title = ''
  let giveBack = () => {}
  let timer: ReturnType<typeof setTimeout> | undefined

  function hide() {
    clearTimeout(timer)
    show(null)
  }
  function leave() {
    if (!explained) return
    hide()
    giveBack()
    explained = null
  }
  function enter(element: Element | null) {
    if (element === explained) return
    leave()
    if (!element) return
    explained = element
    title = element.getAttribute('title') ?? ''
    giveBack = title ? takeTitle(element, title) : () => {}
    timer = setTimeout(explain, REST_MS)
  }
  function explain(isAnswer = false) {
    if (!explained?.isConnected) return
    const text = textOf(explained, title)
    const placement =
      explained.getAttribute('data-tooltip-placement') === 'right' ? 'right' : 'above'
    if (text) show({ anchor: explained.getBoundingClientRect(), text, placement, isAnswer })
  }

  const listening = new AbortController()
  const listen = <Name extends keyof DocumentEventMap>(
    name: Name,
    run: (event: DocumentEventMap[Name]) => void,
  ) => document.addEventListener(name, run, { capture: true, signal: listening.signal })
  const explainedAt = (target: EventTarget | null) =>
    target instanceof Element ? target.closest(EXPLAINED) : null
  listen('pointerover', ({ target }) => enter(explainedAt(target)))
  // The key that brought the focus here ends here. What opens and takes the focus by itself explains nothing.
  listen('keyup', ({ key }) => {
    if (key === 'Tab' || key.startsWith('Arrow')) enter(explainedAt(document.activeElement))
  })
  listen('focusout', leave)
  // Whoever presses knows what it is, and what scrolls takes its place along.
  listen('pointerdown', hide)
  listen('scroll', hide)
  listen('keydown', hide)
  // Enter in the field of a form presses its button, too.
  listen('click', ({ target }) => {
    const pressed = explainedAt(target)
    if (!pressed?.matches(DISABLED)) return
    enter(pressed)
    explain(true)
  })
  return () => {
    listening.abort()
    leave()
  }
}

/** Why it can't be pressed, else its tooltip or title. What is cut off shows in any case. */
function textOf(element: Element, title: string): string | null {
  const tooltip = element.getAttribute('data-tooltip')
  if (tooltip) return tooltip
  const isCut = [element, ...element.querySelectorAll('*')].some(
    (part) => part.scrollWidth > part.clientWidth && getComputedStyle(part).overflowX !== 'visible',
  )
  const reason = element.matches(DISABLED) ? element.getAttribute('aria-description') : null
  const saysMore = !reason && !element.textContent.includes(title)
  return [(isCut || saysMore) && title, reason].filter(Boolean).join('\n')
}

/** Keeps the browser from showing it. A control without any other name keeps that. Returns what undoes it. */
function takeTitle(element: Element, text: string): () => void {
  const isNamed = element.hasAttribute('aria-label') || Boolean(element.textContent)
  element.setAttribute('title', '')
  if (!isNamed) element.setAttribute('aria-label', text)
  return () => {
    // It may have got another one meanwhile.
    if (element.getAttribute('title') === '') element.setAttribute('title', text)
    if (!isNamed) element.removeAttribute('aria-label')
  }
}
