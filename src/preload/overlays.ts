import type { PageHost } from '@loomwell/desktop-host/page'
import type { MeetingOverlayBridge, OverlayBridge } from '@shared/bridge'
import { createForwarders } from './forwarders'

export function createOverlayBridge(host: PageHost): OverlayBridge {
  const { listen } = createForwarders(host)
  return { onLevel: listen('overlay:level'), onState: listen('overlay:state') }
}

/** How often the meeting bar tells that sound levels still arrive. */
const LEVEL_RECEIPT_MS = 5000

export function createMeetingOverlayBridge(
  host: PageHost,
  monotonic: () => number,
): MeetingOverlayBridge {
  const { ask, listen, note } = createForwarders(host)
  const tellReceipt = note('meeting-overlay:level-received')
  const onLevel = listen('meeting-overlay:level')
  return {
    onState: listen('meeting-overlay:state'),
    onLevel(listener) {
      let toldAt = -Infinity
      return onLevel((level) => {
        listener(level)
        if (monotonic() - toldAt < LEVEL_RECEIPT_MS) return
        toldAt = monotonic()
        tellReceipt()
      })
    },
    retryMic: ask('meetings:retry-mic'),
    noteInteraction: ask('meetings:overlay-interaction'),
    start: ask('meetings:start'),
    stop: ask('meetings:stop'),
    openSummary: ask('meetings:open-summary'),
    dismiss: ask('meetings:dismiss-prompt'),
  }
}
