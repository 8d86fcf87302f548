import {
  type KeyboardEvent,
  type PointerEvent,
  type RefObject,
  useEffect,
  useRef,
  useState,
} from 'react'
import { nextFrame } from '../lib/nextFrame'
import { pageZoom } from '../lib/pageZoom'
import { localValues } from '../lib/storedValues'

/** A panel whose width people choose. Places and widths are those within its host. */
export interface PanelWidth {
  storageKey: string
  /** Where an older version kept the width. */
  fallbackStorageKey?: string
  /** What the stylesheet reads. */
  cssVariable: `--${string}`
  defaultWidth: number
  /** What a stored width becomes. */
  normalize?(width: number): number
  /** How wide the panel gets with the pointer there. */
  widthAt(x: number, hostWidth: number): number
  /** Where the edge is that people drag. */
  edgeAt(width: number, hostWidth: number): number
}

export function readStoredWidth(panel: PanelWidth): number {
  const { storageKey, fallbackStorageKey, defaultWidth, normalize = (width) => width } = panel
  const stored =
    localValues.readText(storageKey) ??
    (fallbackStorageKey ? localValues.readText(fallbackStorageKey) : null)
  const width = stored ? Number(stored) : NaN
  return normalize(Number.isFinite(width) ? width : defaultWidth)
}

/** Where a key moves the edge: by a step, by a larger one with Shift, or as far as it goes. */
function edgeMovedBy({ key, shiftKey }: KeyboardEvent, edge: number, hostWidth: number) {
  const step = shiftKey ? 64 : 16
  const places: Partial<Record<string, number>> = {
    ArrowLeft: edge - step,
    ArrowRight: edge + step,
    Home: 0,
    End: hostWidth,
  }
  return places[key]
}

/** Lets people move the edge of a panel. Only the stylesheet follows the pointer; the page redraws at the end. */
export function useResizablePanel(panel: PanelWidth, host: RefObject<HTMLElement | null>) {
  const [width, setWidth] = useState(() => readStoredWidth(panel))
  const [isResizing, setIsResizing] = useState(false)
  const abandon = useRef<() => void>(undefined)
  useEffect(() => () => abandon.current?.(), [])

  function hostBox() {
    const { left, width: hostWidth } = host.current?.getBoundingClientRect() ?? {
      left: 0,
      width: innerWidth,
    }
    return { left, hostWidth: hostWidth / pageZoom() }
  }

  function keep(next: number) {
    localValues.writeText(panel.storageKey, String(next))
    setWidth(next)
  }

  function resizeByKey(event: KeyboardEvent) {
    const { hostWidth } = hostBox()
    const edge = edgeMovedBy(event, panel.edgeAt(width, hostWidth), hostWidth)
    if (edge === undefined) return
    event.preventDefault()
    keep(panel.widthAt(edge, hostWidth))
  }

  function startResize(event: PointerEvent<HTMLElement>) {
    if (event.button !== 0) return
    event.preventDefault()
    capturePointer(event)
    const drag = new AbortController()
    const { left, hostWidth } = hostBox()
    let next = width
    let cancelFrame: (() => void) | undefined

    const show = () => host.current?.style.setProperty(panel.cssVariable, `${next}px`)
    function follow({ clientX }: Pick<PointerEvent, 'clientX'>) {
      next = panel.widthAt((clientX - left) / pageZoom(), hostWidth)
      cancelFrame ??= nextFrame(() => {
        cancelFrame = undefined
        show()
      })
    }
    function stop() {
      drag.abort()
      cancelFrame?.()
    }
    function finish() {
      stop()
      show()
      keep(next)
      setIsResizing(false)
    }

    abandon.current?.()
    abandon.current = stop
    window.addEventListener('pointermove', follow, drag)
    window.addEventListener('pointerup', finish, drag)
    window.addEventListener('pointercancel', finish, drag)
    setIsResizing(true)
    follow(event)
  }

  return { width, isResizing, startResize, resizeByKey }
}

function capturePointer({ currentTarget, pointerId }: PointerEvent<HTMLElement>) {
  try {
    currentTarget.setPointerCapture(pointerId)
  } catch {
    // The window hears the pointer all the same, as long as it is over the window.
  }
}
