import type { HostOverlay, OverlayOptions, Rectangle } from '../host'
import { createListeners } from '../listeners'
import type { TestWindow } from './window'

/** An overlay without a screen. */
export interface TestOverlay extends HostOverlay {
  readonly options: OverlayOptions
  /** Plays its page: what it was sent and what it asks. */
  readonly window: TestWindow
  /** A person drags it. */
  drag(to: { x: number; y: number }): void
  /** Its page crashes. */
  crash(): void
}

export function createTestOverlay(options: OverlayOptions, window: TestWindow): TestOverlay {
  const moved = createListeners<[bounds: Rectangle]>()
  const lost = createListeners<[]>()
  const { width, height } = options
  const state = { bounds: { x: 0, y: 0, width, height }, isShown: false }
  return {
    options,
    window,
    get isDestroyed() {
      return window.isDestroyed
    },
    get isShown() {
      return state.isShown && !window.isDestroyed
    },
    isSupported: () => Promise.resolve(true),
    loadPage: window.loadPage,
    send: window.send,
    bounds: () => state.bounds,
    setBounds(bounds) {
      state.bounds = bounds
    },
    show() {
      state.isShown = true
    },
    hide() {
      state.isShown = false
    },
    close: window.close,
    onMoved: moved.add,
    onLost: lost.add,
    drag(to) {
      state.bounds = { ...state.bounds, ...to }
      moved.emit(state.bounds)
    },
    crash() {
      window.close()
      lost.emit()
    },
  }
}
