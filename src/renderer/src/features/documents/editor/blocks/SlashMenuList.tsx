import { type Ref, useEffect, useId, useImperativeHandle, useRef, useState } from 'react'
import { itemReachedBy } from '@renderer/kit/controls/rovingFocus'
import type { SlashMenuItem } from './slashMenuItems'
import './SlashMenuList.css'

export interface SlashMenuKeys {
  /** Whether the menu has used the key. */
  press(event: KeyboardEvent): boolean
}

interface SlashMenuListProps {
  items: readonly SlashMenuItem[]
  command: (item: SlashMenuItem) => void
  ref?: Ref<SlashMenuKeys>
}

/** The blocks that can be inserted. The caret stays in the text, which hands over its keys. */
export function SlashMenuList({ items, command, ref }: SlashMenuListProps) {
  const [highlighted, setHighlighted] = useState({ items, index: 0 })
  const id = useId()
  const list = useRef<HTMLDivElement>(null)
  // Another list begins at its first item.
  const index = highlighted.items === items ? highlighted.index : 0
  const highlight = (next: number) => setHighlighted({ items, index: next })

  useImperativeHandle(ref, () => ({
    press(event) {
      const { key } = event
      const current = items[index]
      if (!current) return false
      if (key === 'Enter') {
        command(current)
        return true
      }
      if (key !== 'ArrowDown' && key !== 'ArrowUp') return false
      highlight(items.indexOf(itemReachedBy(event, items, current, 'vertical') ?? current))
      return true
    },
  }))

  useEffect(() => {
    list.current?.querySelector('[aria-selected="true"]')?.scrollIntoView({ block: 'nearest' })
  }, [index, items])

  const highlightedId = `${id}-${index}`
  const isEmpty = items.length === 0
  useEffect(() => {
    // The focus is in the text: from there, screen readers are told which block is highlighted.
    const text = document.activeElement
    if (!isEmpty) text?.setAttribute('aria-activedescendant', highlightedId)
    return () => text?.removeAttribute('aria-activedescendant')
  }, [highlightedId, isEmpty])

  if (isEmpty) {
    return (
      <div className="floating-menu slash-menu slash-menu--empty" role="status">
        No matching blocks
      </div>
    )
  }
  return (
    <div
      ref={list}
      className="floating-menu slash-menu"
      role="listbox"
      aria-label="Block commands"
      // The text keeps the focus and the selection.
      onMouseDown={(event) => event.preventDefault()}
    >
      {items.map((item, at) => (
        <div
          key={item.title}
          id={`${id}-${at}`}
          role="option"
          aria-selected={at === index}
          className="floating-menu-item slash-menu-item"
          onMouseMove={() => highlight(at)}
          onClick={() => command(item)}
        >
          <item.icon />
          <span className="slash-menu-title">{item.title}</span>
          <span className="slash-menu-subtitle">{item.subtitle}</span>
        </div>
      ))}
    </div>
  )
}
