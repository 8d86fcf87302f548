import type { LoomwellBridge, MeetingOverlayBridge, OverlayBridge } from '@shared/bridge'

declare global {
  interface Window {
    /** Present in the program's windows, absent when the same interface runs as a web page. */
    readonly loomwell?: LoomwellBridge
    readonly overlay?: OverlayBridge
    readonly meetingOverlay?: MeetingOverlayBridge
  }
}
