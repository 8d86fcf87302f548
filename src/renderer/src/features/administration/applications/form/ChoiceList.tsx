/*
 * Draws a group of radio buttons, each with a title and a line of explanation. The group is
 * controlled: `value` decides what is checked, and a click only reports the choice.
 */
import { useId } from 'react'
import { pressable } from '@renderer/kit/controls/pressable'
import './ChoiceList.css'

interface ChoiceListProps<Value extends string> {
  label: string
  options: readonly { value: Value; title: string; detail: string }[]
  /**
   * Null leaves every button unchecked.
   */
  value: Value | null
  waiting: boolean
  onChange(value: Value): void
}

/** Choices that need a word of explanation each. */
export function ChoiceList<Value extends string>(props: ChoiceListProps<Value>) {
  const { label, options, value, waiting, onChange } = props
  // The buttons of one list share this name, which makes them one group for the browser and the
  // arrow keys. Being unique to each instance, it keeps two lists on a page apart.
  const name = useId()
  return (
    <div className="choice-list" role="radiogroup" aria-label={label}>
      {options.map((option) => (
        <label key={option.value}>
          <input
            type="radio"
            name={name}
            checked={option.value === value}
            onChange={() => onChange(option.value)}
            {...pressable({ waiting })}
          />
          <b>{option.title}</b>
          <small>{option.detail}</small>
        </label>
      ))}
    </div>
  )
}
