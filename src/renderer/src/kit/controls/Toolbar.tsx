import { type ComponentProps, type KeyboardEvent, useLayoutEffect, useRef } from 'react'
import { itemReachedBy } from './rovingFocus'

const toolsOf = (bar: HTMLElement) => [...bar.querySelectorAll<HTMLElement>('button, select')]

/** Leaves one tool in the order of Tab: the one that somebody was at, as long as it is there. */
function keepOneStop(bar: HTMLElement, last: Element | null) {
  const tools = toolsOf(bar)
  const isAt = (element: Element | null) => tools.find((tool) => tool === element)
  const stop = isAt(last) ?? isAt(document.activeElement) ?? tools[0]
  for (const tool of tools) tool.tabIndex = tool === stop ? 0 : -1
}

/** A row of tools that is one stop for Tab. The arrow keys, Home and End go from one tool to the next. */
export function Toolbar({
  label,
  ...attributes
}: Omit<ComponentProps<'div'>, 'ref'> & { label: string }) {
  const bar = useRef<HTMLDivElement>(null)
  const last = useRef<Element>(null)
  useLayoutEffect(() => {
    const element = bar.current
    if (!element) return
    const settle = () => keepOneStop(element, last.current)
    settle()
    const changes = new MutationObserver(settle)
    changes.observe(element, { childList: true, subtree: true })
    return () => changes.disconnect()
  }, [])

  function moveFocus(event: KeyboardEvent<HTMLDivElement>) {
    const tools = toolsOf(event.currentTarget)
    // What a tool has opened has keys of its own.
    const current = tools.find((tool) => tool === event.target)
    const next = current && itemReachedBy(event, tools, current, 'horizontal')
    if (!next) return
    event.preventDefault()
    next.focus()
  }

  return (
    <div
      role="toolbar"
      aria-label={label}
      onKeyDown={moveFocus}
      {...attributes}
      ref={bar}
      onFocus={({ currentTarget, target }) => {
        if (!toolsOf(currentTarget).includes(target)) return
        last.current = target
        keepOneStop(currentTarget, target)
      }}
    />
  )
}
