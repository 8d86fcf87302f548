import { type SyntheticEvent, useLayoutEffect, useRef } from 'react'

type TextControl = HTMLInputElement | HTMLTextAreaElement

/** Where the same place is in a text that somebody else has changed around it. */
export function placeInChanged(before: string, after: string, place: number): number {
  const shorter = Math.min(before.length, after.length)
  let start = 0
  while (start < shorter && before[start] === after[start]) start += 1
  if (place <= start) return place
  let end = 0
  while (end < shorter - start && before.at(-1 - end) === after.at(-1 - end)) end += 1
  return Math.max(start, after.length - Math.min(end, before.length - place))
}

/**
 * Leaves the caret where a person writes when the text of their field changes from elsewhere: a browser would put it
 * at the end. Give the returned handlers to the field.
 */
export function useKeptCaret(text: unknown) {
  const last = useRef<{ field: TextControl; text: string; start: number; end: number }>(null)

  function remember({ currentTarget: field }: SyntheticEvent<TextControl>) {
    const { selectionStart: start, selectionEnd: end, value } = field
    // Fields for numbers and dates have no caret that can be moved.
    last.current = start === null || end === null ? null : { field, text: value, start, end }
  }
  useLayoutEffect(() => {
    const before = last.current
    if (!before || document.activeElement !== before.field) return
    const { field } = before
    if (field.value === before.text) return
    const [start, end] = [before.start, before.end].map((place) =>
      placeInChanged(before.text, field.value, place),
    )
    field.setSelectionRange(start ?? null, end ?? null)
  }, [text])
  return { onInput: remember, onSelect: remember }
}
