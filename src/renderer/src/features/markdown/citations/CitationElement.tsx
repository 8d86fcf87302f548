import type { ComponentProps } from 'react'
import type { CitationAction } from './citationActions'

type Attributes = Pick<ComponentProps<'span'>, 'className' | 'title' | 'aria-label' | 'children'>

/** A link, a button or plain text, depending on what a citation can do here. */
export function CitationElement({
  action: { href, onClick } = {},
  ...attributes
}: Attributes & { action: CitationAction | undefined }) {
  if (href) {
    return <a {...attributes} href={href} target="_blank" rel="noreferrer" onClick={onClick} />
  }
  return onClick ? (
    <button {...attributes} type="button" onClick={onClick} />
  ) : (
    <span {...attributes} />
  )
}
