import type { HostWindow, HostWindows } from '@loomwell/desktop-host'
import type { BridgeEventChannel, BridgeEvents } from '@shared/bridge'

export function sendToWindow<Channel extends BridgeEventChannel>(
  window: HostWindow,
  channel: Channel,
  ...payload: BridgeEvents[Channel]
): void {
  if (!window.isDestroyed) window.send(channel, ...payload)
}

/** Sends the event to every window, whatever its role. */
export function sendToWindows<Channel extends BridgeEventChannel>(
  windows: HostWindows,
  channel: Channel,
  ...payload: BridgeEvents[Channel]
): void {
  for (const window of windows.all()) sendToWindow(window, channel, ...payload)
}

export function focusWindow(window: HostWindow): void {
  if (window.isDestroyed) return
  if (window.isMinimised) window.restore()
  window.show()
  window.focus()
}
