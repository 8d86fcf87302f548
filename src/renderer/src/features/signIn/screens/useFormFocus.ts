import { type RefObject, useLayoutEffect, useRef } from 'react'

/** Keeps the keyboard in a form, from the first field that is empty. */
export function useFormFocus(isDisabled: boolean): RefObject<HTMLFormElement | null> {
  const form = useRef<HTMLFormElement>(null)
  const isNew = useRef(true)

  useLayoutEffect(() => {
    if (isDisabled || !isNew.current) return
    isNew.current = false
    const fields = fieldsOf(form.current)
    ;(fields.find(({ value }) => !value) ?? fields[0])?.focus()
  }, [isDisabled])

  // Whoever pressed the button goes on in the last field, which may have to be corrected.
  useFocusReturn(form, isDisabled, (button) => fieldsOf(form.current).at(-1) ?? button)
  return form
}

/**
 * Controls that are disabled while something runs lose the focus. Gives it back to them afterwards, unless
 * it has gone elsewhere.
 */
export function useFocusReturn(
  place: RefObject<HTMLElement | null>,
  isDisabled: boolean,
  insteadOfButton = (button: HTMLElement) => button,
) {
  const focused = useRef<HTMLElement | null>(null)

  useLayoutEffect(() => {
    const { activeElement } = document
    if (!isDisabled) {
      // The page has it meanwhile, or the dialog around them.
      if (activeElement?.contains(place.current)) focused.current?.focus()
      focused.current = null
    } else if (activeElement instanceof HTMLElement && place.current?.contains(activeElement)) {
      const isButton = activeElement instanceof HTMLButtonElement
      focused.current = isButton ? insteadOfButton(activeElement) : activeElement
    }
  })
}

const fieldsOf = (form: HTMLFormElement | null) =>
  [...(form?.querySelectorAll('input') ?? [])].filter(({ tabIndex }) => tabIndex >= 0)
