import { connectPage } from '@loomwell/desktop-host/page'
import { createLoomwellBridge } from './loomwell'
import { createMeetingOverlayBridge, createOverlayBridge } from './overlays'

/** The page can use the object but not change it, so no script of a document can stand in its way. */
function publish(name: string, bridge: object) {
  for (const group of Object.values(bridge)) Object.freeze(group)
  Object.defineProperty(window, name, { value: Object.freeze(bridge), enumerable: true })
}

const host = connectPage()
if (host) {
  publish('loomwell', createLoomwellBridge(host, navigator.platform))
  publish('overlay', createOverlayBridge(host))
  publish(
    'meetingOverlay',
    createMeetingOverlayBridge(host, () => performance.now()),
  )
}
