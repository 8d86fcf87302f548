import { type RefObject, useLayoutEffect, useRef } from 'react'

/**
 * Keeps the keyboard in a form. It starts at the first field that is empty. A form that is disabled while
 * it is busy loses the focus: afterwards it is back in its field, after a click in the last one.
 */
export function useFormFocus(isDisabled: boolean): RefObject<HTMLFormElement | null> {
  const form = useRef<HTMLFormElement>(null)
  const next = useRef<'first' | 'none' | HTMLElement>('first')

  useLayoutEffect(() => {
    const focused = document.activeElement
    const fields = fieldsOf(form.current)
    if (isDisabled) {
      if (form.current?.contains(focused)) {
        next.current = fields.find((field) => field === focused) ?? fields.at(-1) ?? 'none'
      }
      return
    }
    const target = next.current
    next.current = 'none'
    if (target === 'first') (fields.find(({ value }) => !value) ?? fields[0])?.focus()
    else if (target !== 'none' && focused === document.body) target.focus()
  }, [isDisabled])

  return form
}

const fieldsOf = (form: HTMLFormElement | null) =>
  [...(form?.querySelectorAll('input') ?? [])].filter(({ tabIndex }) => tabIndex >= 0)
