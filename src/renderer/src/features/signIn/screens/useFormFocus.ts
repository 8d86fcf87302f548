import { type RefObject, useLayoutEffect, useRef } from 'react'

/** Keeps the keyboard in a form, from the first field that is empty. */
export function useFormFocus(isDisabled: boolean): RefObject<HTMLFormElement | null> {
  const form = useRef<HTMLFormElement>(null)
  const isNew = useRef(true)

  useLayoutEffect(() => {
    if (isDisabled || !isNew.current) return
    isNew.current = false
    const fields = fieldsOf(form.current)
    const field = fields.find(({ value }) => !value) ?? fields[0]
    field?.focus()
    // Whoever types another address, say, replaces the one that is filled in.
    field?.select()
  }, [isDisabled])

  useFocusWhileDisabled(form, isDisabled)
  return form
}

/** Fields that are disabled while something runs lose the focus. Gives it back to them, unless it has gone elsewhere. */
function useFocusWhileDisabled(form: RefObject<HTMLFormElement | null>, isDisabled: boolean) {
  const focused = useRef<HTMLElement | null>(null)

  useLayoutEffect(() => {
    const { activeElement } = document
    const before = focused.current
    if (isDisabled) {
      const isInside = form.current?.contains(activeElement)
      if (isInside && activeElement instanceof HTMLElement) focused.current = activeElement
    } else if (before) {
      // The page has it meanwhile, or the dialog around them, or still the button that was pressed.
      if (activeElement === before || activeElement?.contains(form.current)) {
        // Whoever pressed the button goes on in the last field, which may have to be corrected.
        const isButton = before instanceof HTMLButtonElement
        ;((isButton && fieldsOf(form.current).at(-1)) || before).focus()
      }
      focused.current = null
    }
  })
}

const fieldsOf = (form: HTMLFormElement | null) =>
  [...(form?.querySelectorAll('input') ?? [])].filter(({ tabIndex }) => tabIndex >= 0)
