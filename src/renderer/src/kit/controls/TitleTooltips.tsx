import { useEffect, useState } from 'react'
import { TooltipText } from './Tooltip'

interface ShownTitle {
  anchor: DOMRect
  text: string
}

/** Long enough that nothing shows on the way across a list. */
const REST_MS = 500

/**
 * Shows the `title` of whatever the pointer rests on as all tooltips look, in place of the browser's own. A button
 * that only has an icon shows it to the keyboard, too.
 */
export function TitleTooltips() {
  const [shown, setShown] = useState<ShownTitle | null>(null)
  useEffect(() => watchTitles(setShown), [])
  return shown && <TooltipText {...shown} placement="above" />
}

function watchTitles(show: (title: ShownTitle | null) => void): () => void {
  let titled: Element | null = null
  let giveBack = () => {}
  let timer: ReturnType<typeof setTimeout> | undefined

  function hide() {
    clearTimeout(timer)
    show(null)
  }
  function leave() {
    if (!titled) return
    hide()
    giveBack()
    titled = null
  }
  function enter(element: Element | null) {
    if (element === titled) return
    leave()
    const text = element?.getAttribute('title')
    if (!element || !text) return
    titled = element
    giveBack = takeTitle(element, text)
    timer = setTimeout(() => {
      if (!element.isConnected || isReadable(element, text)) return
      show({ anchor: element.getBoundingClientRect(), text })
    }, REST_MS)
  }

  const listening = new AbortController()
  const listen = <Name extends keyof DocumentEventMap>(
    name: Name,
    run: (event: DocumentEventMap[Name]) => void,
  ) => document.addEventListener(name, run, { capture: true, signal: listening.signal })
  // The title of a frame is its name, and the browser shows none.
  listen('pointerover', ({ target }) =>
    enter(target instanceof Element ? target.closest('[title]:not(iframe)') : null),
  )
  listen('keyup', ({ key }) => {
    const focused = document.activeElement
    const hasMoved = key === 'Tab' || key.startsWith('Arrow')
    if (hasMoved && focused?.matches('[title]') && !focused.textContent) enter(focused)
  })
  listen('focusout', leave)
  // Whoever presses knows what it is, and what scrolls takes its place along.
  listen('pointerdown', hide)
  listen('scroll', hide)
  listen('keydown', hide)
  return () => {
    listening.abort()
    leave()
  }
}

/** It says no more than what stands there, and nothing of that is cut off. */
const isReadable = (element: Element, text: string) =>
  element.textContent.includes(text) &&
  ![element, ...element.querySelectorAll('*')].some(
    (part) => part.scrollWidth > part.clientWidth && getComputedStyle(part).overflowX !== 'visible',
  )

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
