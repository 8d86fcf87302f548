/*
 * Shows finished SVG in a modal where it can be dragged and zoomed. Zoom and pan are separate
 * states that meet in one CSS transform; the translation stands before the scale, so a drag moves
 * the drawing by as many pixels as the pointer at any zoom. Both start afresh whenever the viewer
 * is mounted.
 */
import { X, ZoomIn, ZoomOut } from 'lucide-react'
import { type PointerEvent, useRef, useState } from 'react'
import { Toolbar } from '@renderer/kit/controls/Toolbar'
import { AppModal } from '@renderer/kit/controls/AppModal'
import { IconButton } from '@renderer/kit/controls/IconButton'
import { DiagramDrawing } from './DiagramDrawing'

/**
 * Also the smallest zoom. Quarters are exact in binary, so the strict comparisons with both limits
 * hold: three steps down from 1 give 0.25, twelve up give 4.
 */
const ZOOM_STEP = 0.25
const MAX_ZOOM = 4

interface MermaidDiagramViewerProps {
  svg: string
  onClose: () => void
}

/** Shows a diagram as large as the window, to be moved and enlarged. */
export function MermaidDiagramViewer({ svg, onClose }: MermaidDiagramViewerProps) {
  const [zoom, setZoom] = useState(1)
  const { pan, ...dragging } = usePan()
  return (
    <AppModal
      ariaLabel="Expanded Mermaid diagram"
      className="mermaid-viewer"
      hasHeader={false}
      onClose={onClose}
    >
      <div className="mermaid-viewer-stage" {...dragging}>
        <div style={{ transform: `translate(${pan.x}px, ${pan.y}px) scale(${zoom})` }}>
          <DiagramDrawing svg={svg} />
        </div>
      </div>
      <Toolbar className="mermaid-viewer-controls" label="Diagram viewer controls">
        <div role="group" aria-label="Diagram zoom controls">
          <IconButton
            aria-label="Zoom out"
            disabled={zoom === ZOOM_STEP && 'This is the smallest size.'}
            onClick={() => setZoom(Math.max(ZOOM_STEP, zoom - ZOOM_STEP))}
          >
            <ZoomOut />
          </IconButton>
          <IconButton
            aria-label="Zoom in"
            disabled={zoom === MAX_ZOOM && 'This is the largest size.'}
            onClick={() => setZoom(Math.min(MAX_ZOOM, zoom + ZOOM_STEP))}
          >
            <ZoomIn />
          </IconButton>
        </div>
        <IconButton aria-label="Close expanded diagram" autoFocus onClick={onClose}>
          <X />
        </IconButton>
      </Toolbar>
    </AppModal>
  )
}

/** A click whose pointer was captured never reaches the link. */
const isInLink = (target: EventTarget) => target instanceof Element && target.closest('a') !== null

/** Follows the pointer that pressed first, until it lets go. */
function usePan() {
  const [pan, setPan] = useState({ x: 0, y: 0 })
  // A ref, because a drag that starts or ends changes nothing on screen and needs no render.
  const drag = useRef<{ pointer: number; x: number; y: number } | null>(null)

  function end({ pointerId }: PointerEvent) {
    if (drag.current?.pointer === pointerId) drag.current = null
  }

  return {
    pan,
    onPointerDown(event: PointerEvent) {
      // Other buttons, a second pointer during a drag and presses on links start nothing.
      if (event.button !== 0 || drag.current || isInLink(event.target)) return
      // With the capture, moves and the release still arrive here when the pointer leaves the
      // stage.
      event.currentTarget.setPointerCapture(event.pointerId)
      // Keeps the pan minus the pointer's position, so a move only adds the new position: pan 10
      // pressed at 100 stores -90, and moving to 130 gives 40.
      drag.current = {
        pointer: event.pointerId,
        x: pan.x - event.clientX,
        y: pan.y - event.clientY,
      }
    },
    onPointerMove({ pointerId, clientX, clientY }: PointerEvent) {
      const start = drag.current
      if (start?.pointer === pointerId) setPan({ x: start.x + clientX, y: start.y + clientY })
    },
    onPointerUp: end,
    onPointerCancel: end,
  }
}
