import { useEffect, useState } from 'react'
import { DISABLED } from './pressable'
import { TooltipText } from './Tooltip'

interface ShownTitle {
  anchor: DOMRect
  text: string
}

/** Long enough that nothing shows on the way across a list. */
const REST_MS = 500

/** The title of a frame is its name, and the browser shows none. */
const EXPLAINED = `[title]:not(iframe), ${DISABLED}`

/**
 * Shows the `title` of whatever the pointer rests on as all tooltips look, in place of the browser's own, and why
 * a control can't be pressed: at once when somebody tries to. The keyboard gets it, too.
 */
export function TitleTooltips() {
  const [shown, setShown] = useState<ShownTitle | null>(null)
  useEffect(() => watchTitles(setShown), [])
  return shown && <TooltipText {...shown} placement="above" />
}

function watchTitles(show: (title: ShownTitle | null) => void): () => void {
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
  function explain() {
    if (!explained?.isConnected) return
    const text = textOf(explained, title)
    if (text) show({ anchor: explained.getBoundingClientRect(), text })
  }

  const listening = new AbortController()
  const listen = <Name extends keyof DocumentEventMap>(
    name: Name,
    run: (event: DocumentEventMap[Name]) => void,
  ) => document.addEventListener(name, run, { capture: true, signal: listening.signal })
  const explainedAt = (target: EventTarget | null) =>
    target instanceof Element ? target.closest(EXPLAINED) : null
  listen('pointerover', ({ target }) => enter(explainedAt(target)))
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
    explain()
  })
  return () => {
    listening.abort()
    leave()
  }
}

/** Why it can't be pressed, else its title. What is cut off shows in any case. */
function textOf(element: Element, title: string): string {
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
