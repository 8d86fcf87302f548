import type { ComponentProps, MouseEvent } from 'react'
import type { CitationAction } from './citationActions'

type Attributes = Pick<ComponentProps<'span'>, 'className' | 'title' | 'aria-label' | 'children'>

/** A link, a button or plain text, depending on what a citation can do here. */
export function CitationElement({
  action: { href, onClick } = {},
  onChoose,
  ...attributes
}: Attributes & { action: CitationAction | undefined; onChoose?: () => void }) {
  function choose(event: MouseEvent) {
    onClick?.(event)
    onChoose?.()
  }
  if (href) {
    return <a {...attributes} href={href} target="_blank" rel="noreferrer" onClick={choose} />
  }
  return onClick ? (
    <button {...attributes} type="button" onClick={choose} />
  ) : (
    <span {...attributes} />
  )
}
