import { useContext } from 'react'
import { wantsLessMotion } from '@renderer/kit/lib/wantsLessMotion'
import { FootnoteOrder } from './surface'

const show = (element: Element | undefined) =>
  element?.scrollIntoView({ block: 'nearest', behavior: wantsLessMotion() ? 'auto' : 'smooth' })

const inMessage = (element: Element, selector: string): Element[] =>
  Array.from(element.closest('.message-content')?.querySelectorAll(selector) ?? [])

/** The number in a text, which leads to the footnote. */
export function FootnoteCall({ label }: { label: string }) {
  // Within a footnote the label is the number itself.
  const number = useContext(FootnoteOrder).indexOf(label) + 1 || Number(label)
  return (
    <button
      type="button"
      className="footnote-link"
      data-footnote={number}
      aria-label={`Footnote ${number}`}
      onClick={({ currentTarget }) =>
        show(inMessage(currentTarget, '.footnotes > ol > li')[number - 1])
      }
    >
      {number}
    </button>
  )
}

/** The arrow behind a footnote, which leads back to where it is called. */
export function FootnoteReturn() {
  return (
    <button
      type="button"
      className="footnote-link"
      aria-label="Back to the text"
      onClick={({ currentTarget }) => {
        const note = inMessage(currentTarget, '.footnotes > ol > li').findIndex((each) =>
          each.contains(currentTarget),
        )
        show(inMessage(currentTarget, `[data-footnote="${note + 1}"]`)[0])
      }}
    >
      ↩
    </button>
  )
}
