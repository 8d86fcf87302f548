/*
 * Draws the form for adding a person, with the matching people below it. The component keeps no
 * search state: each keystroke goes out through onType, and the text, the people and the note come
 * back as props, so the parent decides when the list opens and closes. A click on a suggestion
 * goes to onChoose, a submit to onAdd. One key handler on the outer element covers both the field
 * and the suggestions.
 */
import { type FormEvent, type KeyboardEvent, type ReactNode, useRef } from 'react'
import { Button } from '@renderer/kit/controls/Button'
import { itemReachedBy } from '@renderer/kit/controls/rovingFocus'
import { Select, type SelectProps } from '@renderer/kit/controls/Select'
import type { WorkspacePerson } from '@renderer/services/loomwell/access/workspacePeople'
import './PeoplePicker.css'

interface PeoplePickerProps<Level extends string> {
  label: string
  placeholder: string
  text: string
  /** What the new person may do. */
  level: SelectProps<Level>
  isBusy: boolean
  /** Null while nobody has asked for anybody. */
  people: readonly WorkspacePerson[] | null
  /** In place of people. */
  note: string
  onType(text: string): void
  onChoose(person: WorkspacePerson): void
  onAdd(): void
  /** Below the people. */
  children?: ReactNode
}

/** Adds a person: a field with the people that match it. The arrow keys lead from one to the other. */
export function PeoplePicker<Level extends string>({
  label,
  placeholder,
  text,
  level,
  isBusy,
  people,
  note,
  onType,
  onChoose,
  onAdd,
  children,
}: PeoplePickerProps<Level>) {
  const field = useRef<HTMLInputElement>(null)

  function submit(event: FormEvent) {
    event.preventDefault()
    // Enter in the field submits the form too, and a read-only field still does that, so a second
    // submit has to be dropped here while the first one is busy.
    if (!isBusy) onAdd()
  }

  /** The list goes, and Enter adds the person. */
  function choose(person: WorkspacePerson) {
    onChoose(person)
    // The clicked button can vanish with the list and would take the focus with it. In the field,
    // Enter reaches the form.
    field.current?.focus()
  }

  function moveByKey(event: KeyboardEvent<HTMLElement>) {
    if (event.key !== 'ArrowDown' && event.key !== 'ArrowUp') return
    // The matches come in document order: the field first, then the suggestions, then any buttons
    // among the children. The Add button lies outside the list and is no stop on the way.
    const items = [
      ...event.currentTarget.querySelectorAll<HTMLElement>('input, .people-suggestions button'),
    ]
    const current = items.find((item) => item === document.activeElement)
    // With the focus elsewhere in the picker, as on Add, the arrow keys keep their usual effect,
    // since preventDefault comes only after this.
    if (!current) return
    event.preventDefault()
    itemReachedBy(event, items, current, 'vertical')?.focus()
  }

  return (
    <div className="people-picker" onKeyDown={moveByKey}>
      <form className="people-form" onSubmit={submit}>
        <input
          ref={field}
          className="text-input text-input--md"
          aria-label={label}
          placeholder={placeholder}
          autoComplete="off"
          readOnly={isBusy}
          spellCheck={false}
          value={text}
          onChange={({ target }) => onType(target.value)}
        />
        <Select {...level} waiting={isBusy} />
        <Button type="submit" size="md" waiting={isBusy}>
          Add
        </Button>
      </form>
      {people && (
        <div className="people-suggestions" role="group" aria-label="People matching search">
          {people.map((person) => {
            const { id, email, full_name: fullName } = person
            return (
              <button
                key={id}
                type="button"
                aria-label={fullName ? `${fullName}, ${email}` : email}
                onClick={() => choose(person)}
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
