import type { Rectangle, Unsubscribe } from './host'

export interface Picture {
  width: number
  height: number
  /** Red, green, blue, already multiplied by alpha, and alpha. */
  data: Uint8Array
}

export interface PointerEvent {
  kind: 'moved' | 'left' | 'pressed' | 'released'
  /** Within the picture, and on the screen. */
  x: number
  y: number
  screenX: number
  screenY: number
}

/** A picture above all windows. It never takes the keyboard. All measures are the screen's own pixels. */
export interface Surface {
  place(bounds: Rectangle): void
  draw(picture: Picture): Promise<void>
  show(): void
  hide(): void
  close(): void
}

/** The desktop's way to show pictures above all windows. */
export interface Surfaces {
  /** Without a listener, the pointer reaches what lies below. */
  open(onPointer?: (event: PointerEvent) => void): Surface
  /** Hides the one window that this process opens meanwhile, for ever. It paints all the same. */
  keepUnseen<Window>(processId: number, openWindow: () => Promise<Window>): Promise<Window>
  pointer(): Promise<{ x: number; y: number }>
  /** Screens have come or gone, or have another size. */
  onScreensChanged(listener: () => void): Unsubscribe
  /** The window that gets what a person types, if any does, and whose it is. */
  focusedWindow(): Promise<{ id: number; processId: number | null; program: string } | null>
  close(): void
}
