/*
 * Draws a row of buttons from which one or several options are chosen. Without `multiple` they
 * form a radio group with a single tab stop, moved by keys; with it they are toggle buttons, each
 * with its own place in the tab order. Neither mode keeps state: a press works out the next value
 * and hands it to `onChange`, and the caller passes it back as `value`.
 */
import type { KeyboardEvent, ReactNode } from 'react'
import { classNames } from './classNames'
import { itemReachedBy } from './rovingFocus'
import './SegmentedControl.css'

interface SegmentedOption<Value extends string = string> {
  value: Value
  label: ReactNode
  ariaLabel?: string
}

interface SharedProps<Value extends string> {
  options: readonly SegmentedOption<Value>[]
  ariaLabel: string
  size?: '2xs' | 'xs' | 'sm'
  appearance?: 'pills' | 'joined'
  className?: string
}

interface SingleChoiceProps<Value extends string> extends SharedProps<Value> {
  multiple?: false
  value: Value
  onChange: (value: Value) => void
}

interface MultipleChoiceProps<Value extends string> extends SharedProps<Value> {
  multiple: true
  /** In the order in which they were picked. */
  value: readonly Value[]
  onChange: (value: Value[]) => void
}

/**
 * `multiple` tells the two apart, so checking it also settles whether `value` and `onChange` deal
 * in one value or a list.
 */
export type SegmentedControlProps<Value extends string = string> =
  | SingleChoiceProps<Value>
  | MultipleChoiceProps<Value>

export function SegmentedControl<Value extends string>(props: SegmentedControlProps<Value>) {
  return props.multiple ? <MultipleChoice {...props} /> : <SingleChoice {...props} />
}

function groupClassName({
  size = 'sm',
  appearance = 'pills',
  className,
}: Pick<SharedProps<string>, 'size' | 'appearance' | 'className'>) {
  return classNames(
    'segmented-control',
    `segmented-control--${appearance}`,
    `segmented-control--${size}`,
    className,
  )
}

function SingleChoice<Value extends string>(props: SingleChoiceProps<Value>) {
  const { options, value, onChange } = props
  // A `value` that matches no option would leave no button with a tab index of 0, and the group
  // out of reach of the Tab key, so the first option stands in. With no options this is undefined.
  const inTabOrder = options.find((option) => option.value === value) ?? options[0]

  function chooseByKey(event: KeyboardEvent<HTMLElement>) {
    if (!inTabOrder) return
    const next = itemReachedBy(event, options, inTabOrder, 'both')
    if (!next) return
    event.preventDefault()
    onChange(next.value)
    // The button is found by position, so an option's label must not hold a button of its own. The
    // focus moves even if the caller keeps the old value.
    event.currentTarget.querySelectorAll('button')[options.indexOf(next)]?.focus()
  }

  return (
    <div
      className={groupClassName(props)}
      role="radiogroup"
      aria-label={props.ariaLabel}
      onKeyDown={chooseByKey}
    >
      {options.map((option) => (
        <button
          key={option.value}
          type="button"
          className="segmented-control-option"
          role="radio"
          aria-checked={option.value === value}
          aria-label={option.ariaLabel}
          tabIndex={option === inTabOrder ? 0 : -1}
          onClick={() => onChange(option.value)}
        >
          {option.label}
        </button>
      ))}
    </div>
  )
}

function MultipleChoice<Value extends string>(props: MultipleChoiceProps<Value>) {
  const { options, value, onChange } = props

  // Removal shows in the length: from [c, b], toggling b leaves one of two, which goes out as it
  // is. Toggling a leaves both, so a is added at the end, which keeps the order of picking.
  function toggle(option: Value) {
    const rest = value.filter((chosen) => chosen !== option)
    onChange(rest.length < value.length ? rest : [...rest, option])
  }

  return (
    <div className={groupClassName(props)} role="group" aria-label={props.ariaLabel}>
      {options.map((option) => (
        <button
          key={option.value}
          type="button"
          className="segmented-control-option"
          aria-pressed={value.includes(option.value)}
          aria-label={option.ariaLabel}
          onClick={() => toggle(option.value)}
        >
          {option.label}
        </button>
      ))}
    </div>
  )
}
