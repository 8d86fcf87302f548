import { type RefObject, useLayoutEffect, useRef } from 'react'
import type { SaveSession } from '../saving/saveSessionTypes'
import './TextSource.css'

/** Where somebody is in a text. */
export interface TextPlace {
  caret: number
  scrollTop: number
}

interface TextSourceProps {
  session: SaveSession
  label: string
  /** Keeps the place of whoever looks at something else meanwhile. */
  at?: RefObject<TextPlace | null>
}

/** The Markdown of a document as it is stored, to edit. */
export function TextSource({ session, label, at }: TextSourceProps) {
  const field = useRef<HTMLTextAreaElement>(null)
  useLayoutEffect(() => {
    const shown = field.current
    if (!shown || !at) return
    if (at.current) {
      const { caret, scrollTop } = at.current
      shown.setSelectionRange(caret, caret)
      shown.scrollTop = scrollTop
    }
    return () => {
      at.current = { caret: shown.selectionEnd, scrollTop: shown.scrollTop }
    }
  }, [at])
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
