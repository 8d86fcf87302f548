import { type FocusEvent, type RefObject, useEffect, useEffectEvent } from 'react'
import { isComposing } from '../lib/isComposing'
import type { FloatingMenuPlacement } from './floatingPlacement'
import { useFloatingPlacement } from './useFloatingPlacement'
import { usePressOutside } from './usePressOutside'

export interface FloatingLayerOptions {
  /** What opened the layer: it toggles the layer itself and gets the focus back. */
  anchorRef: RefObject<HTMLElement | null>
  /** Stands at this point of the window instead of at the anchor. */
  at?: { x: number; y: number }
  placement?: FloatingMenuPlacement
  onClose: () => void
}

/** What floats over the page beside its anchor, until Escape, a press elsewhere, or the focus leaves it. */
export function useFloatingLayer(
  layer: RefObject<HTMLElement | null>,
  { anchorRef, at, placement = 'below', onClose }: FloatingLayerOptions,
) {
  useFloatingPlacement(layer, anchorRef, placement, at)
  usePressOutside(true, [layer, anchorRef], onClose)

  function closeAndReturn() {
    onClose()
    anchorRef.current?.focus()
  }
  useEscape(closeAndReturn)

  return {
    closeAndReturn,
    closeOnLeaving({ relatedTarget }: FocusEvent) {
      if (!(relatedTarget instanceof Node)) return
      if (!layer.current?.contains(relatedTarget) && !anchorRef.current?.contains(relatedTarget))
        onClose()
    },
  }
}

/** The last one is on top: Escape is for it alone. */
const openLayers: { close(): void }[] = []

/** Closes every menu and panel; the focus goes back to what opened the first of them. */
export function closeFloatingLayers() {
  for (const layer of [...openLayers].reverse()) layer.close()
}

/** Takes every Escape of the window, wherever the focus is, before a dialog or page below can. */
function useEscape(onEscape: () => void) {
  const close = useEffectEvent(onEscape)
  useEffect(() => {
    const layer = { close: () => close() }
    openLayers.push(layer)
    const listen = (event: KeyboardEvent) => {
      // While somebody composes a word, Escape is for that word.
      if (event.key !== 'Escape' || isComposing(event) || openLayers.at(-1) !== layer) return
      event.preventDefault()
      event.stopPropagation()
      close()
    }
    document.addEventListener('keydown', listen, true)
    return () => {
      openLayers.splice(openLayers.indexOf(layer), 1)
      document.removeEventListener('keydown', listen, true)
    }
  }, [])
}
