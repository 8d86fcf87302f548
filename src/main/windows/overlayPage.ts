import type { HostOverlay, HostWindows, OverlayOptions } from '@loomwell/desktop-host'
import type { BridgeNoteChannel, BridgeRequestChannel } from '@shared/bridge'

/** A small page above all programs: made once, and shown when there is something to say. */
export interface OverlayPage {
  open(): void
  /** The overlay for as long as it can be used. */
  current(): HostOverlay | null
  /** False where the desktop has no place for it, and when its page is gone. */
  canShow(): Promise<boolean>
  close(): void
}

interface OverlayPageOptions extends OverlayOptions {
  /** A page that only shows something has no business with sign-ins and documents. */
  channels: readonly (BridgeRequestChannel | BridgeNoteChannel)[]
}

export function createOverlayPage(
  windows: Pick<HostWindows, 'createOverlay'>,
  path: string,
  options: OverlayPageOptions,
  onLost = () => {},
): OverlayPage {
  let overlay: HostOverlay | null = null
  const current = () => (overlay?.isDestroyed ? null : overlay)
  return {
    open() {
      if (current()) return
      overlay = windows.createOverlay(options)
      overlay.onLost(onLost)
      overlay
        .loadPage(path)
        .catch((error) => console.warn(`[overlay] ${path} cannot be shown`, error))
    },
    current,
    canShow: async () => (await current()?.isSupported()) ?? false,
    close() {
      current()?.close()
      overlay = null
    },
  }
}
