/*
 * A button opens a panel with a list of options and hands the picked value to its owner, who keeps
 * the chosen `value`. The list itself holds the focus, while `marked` records which option the
 * arrow keys or the pointer last reached. Enter, Space and a click all end in `choose`, which
 * waits for `onChoose` before it closes the list.
 */
import { Check, ChevronDown } from 'lucide-react'
import { type KeyboardEvent, type ReactNode, useId, useRef, useState } from 'react'
import { Button } from './Button'
import type { Pressable } from './pressable'
import { FloatingPanel } from './FloatingPanel'
import './ListBoxButton.css'
import { itemReachedBy } from './rovingFocus'

export interface ListBoxOption<Value extends string> {
  value: Value
  label: string
  /** Says why, too, if it is `disabled`. */
  help: string
  disabled?: boolean
}

interface ListBoxButtonProps<Value extends string> extends Pressable {
  /** Names the list. */
  label: string
  /** Names the button, where its content is not enough. */
  buttonLabel?: string
  title?: string
  value: Value
  options: readonly ListBoxOption<Value>[]
  /** The list closes, unless this returns false or fails. */
  onChoose: (value: Value) => unknown
  className?: string
  children: ReactNode
}

/** One choice out of a few that need a word of explanation. */
export function ListBoxButton<Value extends string>({
  label,
  buttonLabel,
  title,
  value,
  options,
  onChoose,
  disabled,
  waiting = false,
  className,
  children,
}: ListBoxButtonProps<Value>) {
  const id = useId()
  const button = useRef<HTMLButtonElement>(null)
  const [isOpen, setIsOpen] = useState(false)
  const [marked, setMarked] = useState<Value>()
  // True while `onChoose` is pending. It blocks a second choice and keeps the list open if the
  // owner sets `waiting` meanwhile; if the button is still off afterwards, the next render closes
  // the list.
  const [isChoosing, setIsChoosing] = useState(false)
  const offered = options.filter((option) => !option.disabled)
  // A mark on a disabled or vanished option falls back to the first one offered: with a disabled,
  // b and c free and a marked, b is active. It is undefined when nothing is offered, and then
  // Enter chooses nothing.
  const active = offered.find((option) => option.value === marked) ?? offered[0]
  const isOff = Boolean(disabled) || waiting
  // What is chosen may take a while, and be refused.
  if (isOpen && isOff && !isChoosing) setIsOpen(false)

  function toggle() {
    // Each opening starts from the current value, not from where the pointer or keys left the mark
    // last time.
    setMarked(value)
    setIsOpen(!isOpen)
  }

  async function choose(option: ListBoxOption<Value> | undefined) {
    // `aria-disabled` does not stop clicks on a list item, so disabled options are turned away
    // here.
    if (!option || option.disabled || isChoosing) return
    setIsChoosing(true)
    try {
      // Only a strict `false` keeps the list open, so a handler that returns nothing closes it.
      // The await inside the `try` covers plain results, promises, and errors from both.
      if ((await onChoose(option.value)) === false) return
      setIsOpen(false)
      button.current?.focus()
    } catch {
      // The list still shows what holds; whoever failed says why.
    } finally {
      setIsChoosing(false)
    }
  }

  function moveByKey(event: KeyboardEvent) {
    if (event.key === 'Enter' || event.key === ' ') {
      event.preventDefault()
      return void choose(active)
    }
    // Arrow keys walk through the offered options as data, skipping disabled ones, and only move
    // the mark; nothing is chosen yet.
    const next = active && itemReachedBy(event, offered, active, 'vertical')
    if (!next) return
    event.preventDefault()
    setMarked(next.value)
  }

  return (
    <>
      <Button
        ref={button}
        variant="ghost"
        className={className}
        aria-label={buttonLabel}
        aria-haspopup="listbox"
        aria-expanded={isOpen}
        title={title}
        disabled={disabled}
        waiting={waiting}
        onClick={toggle}
        onKeyDown={(event) => {
          if (isOpen || isOff || (event.key !== 'ArrowDown' && event.key !== 'ArrowUp')) return
          event.preventDefault()
          toggle()
        }}
      >
        {children}
        <ChevronDown className="list-box-arrow" />
      </Button>
      {isOpen && (
        <FloatingPanel anchorRef={button} placement="above" onClose={() => setIsOpen(false)}>
          <ul
            role="listbox"
            className="list-box"
            tabIndex={0}
            aria-label={label}
            aria-busy={isChoosing}
            aria-activedescendant={active && `${id}-${active.value}`}
            onKeyDown={moveByKey}
          >
            {options.map((option) => (
              <li
                key={option.value}
                id={`${id}-${option.value}`}
                role="option"
                aria-selected={option.value === value}
                aria-disabled={option.disabled}
                className={option === active ? 'list-box-option is-active' : 'list-box-option'}
                onPointerMove={() => setMarked(option.value)}
                onClick={() => void choose(option)}
              >
                <Check />
                <b>{option.label}</b>
                <small>{option.help}</small>
              </li>
            ))}
          </ul>
        </FloatingPanel>
      )}
    </>
  )
}
