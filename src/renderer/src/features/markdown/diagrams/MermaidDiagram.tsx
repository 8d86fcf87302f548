/*
 * Shows a Mermaid description as a drawing, with a button that opens the same SVG in a larger
 * viewer. Nothing is drawn while the surrounding block is still open; once it closes, the effect
 * starts an asynchronous drawing whose result or failure lands in one state. Rendering follows
 * that state: a loading line, an error with the source, or the drawing.
 */
import { Maximize2 } from 'lucide-react'
import { use, useEffect, useId, useState } from 'react'
import { IconButton } from '@renderer/kit/controls/IconButton'
import { IsOpenBlock } from '../surface'
import { DiagramDrawing } from './DiagramDrawing'
import { drawDiagram } from './drawDiagram'
import './diagrams.css'
import { MermaidDiagramViewer } from './MermaidDiagramViewer'

type Drawing = { svg: string } | { failure: string }

/** Draws a diagram from its description, once that is complete. */
export function MermaidDiagram({ source }: { source: string }) {
  const isOpen = use(IsOpenBlock)
  // Characters that useId may add, such as colons, are removed, while the rest still tells apart
  // the diagrams of a page.
  const id = `loomwell-mermaid-${useId().replace(/[^\w-]/g, '')}`
  const [drawing, setDrawing] = useState<Drawing | null>(null)
  const [isExpanded, setIsExpanded] = useState(false)

  useEffect(() => {
    if (isOpen) return
    // Cleared on cleanup, so that a slow drawing of an earlier source cannot replace a newer one.
    let isCurrent = true
    drawDiagram(source.trim(), id).then(
      (svg) => isCurrent && setDrawing({ svg }),
      (failure: unknown) => isCurrent && setDrawing({ failure: messageOf(failure) }),
    )
    return () => {
      isCurrent = false
    }
  }, [source, id, isOpen])

  if (!drawing) {
    return <div className="mermaid-diagram mermaid-diagram--loading">Rendering diagram…</div>
  }
  if ('failure' in drawing) {
    // The first line of the message becomes the sentence; further lines keep their breaks in a
    // span of their own.
    const [sentence, ...place] = drawing.failure.split('\n')
    return (
      <div className="mermaid-diagram mermaid-diagram--error">
        <p>
          Unable to render Mermaid diagram: {sentence}
          {place.length > 0 && <span>{place.join('\n')}</span>}
        </p>
        <pre>
          <code>{source}</code>
        </pre>
      </div>
    )
  }
  return (
    <div className="mermaid-diagram-shell">
      <DiagramDrawing svg={drawing.svg} />
      <IconButton
        size="sm"
        className="mermaid-diagram-expand"
        aria-label="Expand Mermaid diagram"
        onClick={() => setIsExpanded(true)}
      >
        <Maximize2 />
      </IconButton>
      {isExpanded && (
        <MermaidDiagramViewer svg={drawing.svg} onClose={() => setIsExpanded(false)} />
      )}
    </div>
  )
}

/**
 * An Error with an empty message gets the general text too.
 */
const messageOf = (failure: unknown): string =>
  (failure instanceof Error && failure.message) || 'Unable to render Mermaid diagram.'
