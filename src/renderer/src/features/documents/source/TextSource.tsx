import { useLayoutEffect, useRef } from 'react'
import type { SaveSession } from '../saving/saveSessionTypes'
import './TextSource.css'

/** The Markdown of a document as it is stored, to edit. */
export function TextSource({ session, label }: { session: SaveSession; label: string }) {
  const field = useRef<HTMLTextAreaElement>(null)
  useLayoutEffect(
    () =>
      session.attach({
        showText(text) {
          if (field.current) replaceDifference(field.current, inField(text))
        },
      }),
    [session],
  )
  return (
    <textarea
      ref={field}
      className="text-source"
      aria-label={label}
      spellCheck={false}
      defaultValue={inField(session.text())}
      onChange={({ target: { value } }) => {
        const hasLongEnds = session.text().includes('\r\n')
        session.edit(hasLongEnds ? value.replaceAll('\n', '\r\n') : value)
      }}
    />
  )
}

/** A field knows only one kind of line end. */
const inField = (text: string): string => text.replaceAll('\r\n', '\n')

/** Somebody else's change leaves the caret where it is. */
function replaceDifference(field: HTMLTextAreaElement, text: string) {
  const { value } = field
  const room = Math.min(value.length, text.length)
  let start = 0
  while (start < room && value[start] === text[start]) start += 1
  let end = 0
  while (end < room - start && value.at(-1 - end) === text.at(-1 - end)) end += 1
  field.setRangeText(text.slice(start, text.length - end), start, value.length - end, 'preserve')
}
