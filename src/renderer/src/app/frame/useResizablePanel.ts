/*
 * Holds the width of one panel and changes it by pointer or by arrow keys. During a drag the width
 * goes only into a CSS variable on the host; React state and storage get it once, at the end. The
 * limits come from the `PanelWidth` passed in.
 */
import {
  type KeyboardEvent,
  type PointerEvent,
  type RefObject,
  useEffect,
  useRef,
  useState,
} from 'react'
import { nextFrame } from '@renderer/kit/lib/nextFrame'
import { pageZoom } from '@renderer/kit/lib/pageZoom'
import { localValues } from '@renderer/kit/lib/storedValues'
import { type PanelWidth, readStoredWidth } from './panelWidths'

const KEY_STEPS: Partial<Record<string, number>> = { ArrowLeft: -16, ArrowRight: 16 }

/** Lets people move the edge of a panel. Only the stylesheet follows the pointer; the page redraws at the end. */
export function useResizablePanel(panel: PanelWidth, host: RefObject<HTMLElement | null>) {
  const [width, setWidth] = useState(() => readStoredWidth(panel))
  const [isResizing, setIsResizing] = useState(false)
  const abandon = useRef<() => void>(undefined)
  // Unmounting in the middle of a drag removes the listeners and the waiting frame without storing
  // a width.
  useEffect(() => () => abandon.current?.(), [])

  function keep(next: number) {
    localValues.writeText(panel.storageKey, String(next))
    setWidth(next)
  }

  function resizeByKey(event: KeyboardEvent) {
    const step = KEY_STEPS[event.key]
    if (!step) return
    event.preventDefault()
    const windowWidth = innerWidth / pageZoom()
    // The step moves the edge, not the width: for a reader of 360 in a window of 1000 the edge is
    // at 640, so ArrowLeft puts it at 624 and the width becomes 376.
    keep(panel.widthAt(panel.edgeAt(width, windowWidth) + step, windowWidth))
  }

  function startResize(event: PointerEvent<HTMLElement>) {
    if (event.button !== 0) return
    event.preventDefault()
    capturePointer(event)
    const drag = new AbortController()
    let next = width
    let cancelFrame: (() => void) | undefined

    const show = () => host.current?.style.setProperty(panel.cssVariable, `${next}px`)
    function follow({ clientX }: Pick<PointerEvent, 'clientX'>) {
      next = panel.widthAt(clientX / pageZoom(), innerWidth / pageZoom())
      // Moves that arrive before the frame share it, and it draws the latest width.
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
    // The controller itself serves as the listener options, because it has a `signal` property;
    // aborting it removes all three.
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
