import { ChevronDown } from 'lucide-react'
import type { ComponentProps, KeyboardEvent, MouseEvent } from 'react'
import { classNames } from './classNames'
import { pressable, type Pressable } from './pressable'
import './Select.css'

export interface SelectOption<Value extends string> {
  value: Value
  label: string
  /** Read out in place of the label. */
  name?: string
  /** Shown while it holds, but not offered. */
  hidden?: boolean
}

export interface SelectProps<Value extends string>
  extends
    Pressable,
    Omit<ComponentProps<'select'>, 'value' | 'onChange' | 'children' | keyof Pressable> {
  value: Value
  options: readonly SelectOption<Value>[]
  onChange: (value: Value) => void
  /**
   * `plain` stands in a row of a list, `pill` beside a title; both are as wide as their text. What is chosen there
   * takes effect at once.
   */
  appearance?: 'field' | 'plain' | 'pill'
}

/** One choice out of a few words, with the list of the system. */
export function Select<Value extends string>({
  value,
  options,
  onChange,
  appearance = 'field',
  className,
  disabled,
  waiting,
  ...attributes
}: SelectProps<Value>) {
  const unpressable = pressable({ disabled, waiting })
  return (
    <span className={classNames('select', `select--${appearance}`, className)}>
      <select
        onKeyDown={appearance === 'field' ? undefined : openByKey}
        {...attributes}
        className={appearance === 'field' ? 'text-input text-input--md' : undefined}
        value={value}
        onChange={({ target }) => {
          const chosen = options.find((option) => option.value === target.value)
          if (chosen) onChange(chosen.value)
        }}
        {...unpressable}
        {...(unpressable && KEPT_CLOSED)}
      >
        {options.map((option) => (
          <option
            key={option.value}
            value={option.value}
            aria-label={option.name}
            hidden={option.hidden}
          >
            {option.label}
          </option>
        ))}
      </select>
      <ChevronDown />
    </span>
  )
}

const KEPT_CLOSED = {
  onMouseDown: (event: MouseEvent) => event.preventDefault(),
  onKeyDown: (event: KeyboardEvent) => event.key !== 'Tab' && event.preventDefault(),
}

/**
 * A closed list changes with every key that scrolls, and with letters: whoever wanted to read on would give a colleague
 * other rights. So these keys open the list.
 */
function openByKey(event: KeyboardEvent<HTMLSelectElement>) {
  const { altKey, ctrlKey, currentTarget, key, metaKey } = event
  const wouldChoose = key.length === 1 || /^(Arrow|Page|Home|End)/.test(key)
  if (!wouldChoose || altKey || ctrlKey || metaKey) return
  const isOpenable = 'showPicker' in currentTarget
  // Safari's lists can't be opened from here, but the space bar does so by itself.
  if (!isOpenable && key === ' ') return
  event.preventDefault()
  if (isOpenable) currentTarget.showPicker()
}
