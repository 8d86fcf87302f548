import type { MouseEvent } from 'react'
import { safeHref } from '../dialect/links'

export const DiagramDrawing = ({ svg }: { svg: string }) => (
  <div
    className="mermaid-diagram"
    onClickCapture={openOutside}
    // The renderer makes all of it: a description cannot add markup, scripts or styles of its own.
    dangerouslySetInnerHTML={{ __html: svg }}
  />
)

/** A diagram says itself where its links open; none may take the place of the program. */
function openOutside(event: MouseEvent) {
  const link = event.target instanceof Element ? event.target.closest('a') : null
  if (!link) return
  event.preventDefault()
  const href = safeHref(link.getAttribute('href') ?? '')
  if (href !== '#') window.open(href, '_blank', 'noreferrer')
}
