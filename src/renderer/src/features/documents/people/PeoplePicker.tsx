import type { KeyboardEvent, ReactNode } from 'react'
import { itemReachedBy } from '@renderer/kit/controls/rovingFocus'
import type { WorkspacePerson } from '@renderer/services/loomwell/access/workspacePeople'
import './PeoplePicker.css'

interface PeoplePickerProps {
  /** The field that people type into, with what belongs beside it. */
  form: ReactNode
  /** Null while nobody has asked for anybody. */
  people: readonly WorkspacePerson[] | null
  /** In place of people. */
  note: string
  onChoose(person: WorkspacePerson): void
  /** Below the people. */
  children?: ReactNode
}

/** A field with the people that match it. The arrow keys lead from one to the other. */
export function PeoplePicker({ form, people, note, onChoose, children }: PeoplePickerProps) {
  function moveByKey(event: KeyboardEvent<HTMLElement>) {
    if (event.key !== 'ArrowDown' && event.key !== 'ArrowUp') return
    const items = [
      ...event.currentTarget.querySelectorAll<HTMLElement>('input, .people-suggestions button'),
    ].filter((item) => !item.matches(':disabled'))
    const current = items.find((item) => item === document.activeElement)
    if (!current) return
    event.preventDefault()
    itemReachedBy(event.key, items, current, 'vertical')?.focus()
  }

  return (
    <div className="people-picker" onKeyDown={moveByKey}>
      {form}
      {people && (
        <div className="people-suggestions" role="group" aria-label="People matching search">
          {people.map((person) => {
            const { id, email, full_name: fullName } = person
            return (
              <button
                key={id}
                type="button"
                aria-label={fullName ? `${fullName}, ${email}` : email}
                onClick={() => onChoose(person)}
              >
                {fullName || email}
                {fullName && <small> · {email}</small>}
              </button>
            )
          })}
          {people.length === 0 && <p role="status">{note}</p>}
          {children}
        </div>
      )}
    </div>
  )
}
