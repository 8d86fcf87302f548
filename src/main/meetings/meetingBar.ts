import type { DesktopHost } from '@loomwell/desktop-host'
import { latest } from '@shared/async/latest'
import type { BridgeNoteChannel, MeetingOverlayState } from '@shared/bridge'
import type { Clock } from '@shared/time/clock'
import type { RecordingDiagnostics } from '../speech'
import { createOverlayPage } from '../windows/overlayPage'

const MARGIN = 16
const FADE_MS = 220
const READY_VISIBLE_MS = 30_000
/** A click on the bar activates the program, though nobody asked for its windows. */
const CLICK_MS = 750

const COLUMN = 56
const ROW = { width: 340, height: 56 }
const SIZES = {
  prompt: { width: COLUMN, height: 130 },
  recording: { width: COLUMN, height: 182 },
  processing: { width: COLUMN, height: 94 },
  ready: { width: COLUMN, height: 130 },
  'mic-start-failed': ROW,
  'permission-needed': ROW,
}

type ShownState = Exclude<MeetingOverlayState, { mode: 'hidden' }>

/** Stands above all programs while a meeting is recorded, and asks whether to record one. */
export interface MeetingBar {
  open(): void
  close(): void
  show(state: MeetingOverlayState): void
  setLevel(rms: number): void
  noteClick(): void
  wasJustClicked(): boolean
}

export interface MeetingBarDeps {
  host: Pick<DesktopHost, 'bridge' | 'notifications' | 'screen' | 'windows'>
  clock: Clock
  diagnostics: Pick<RecordingDiagnostics, 'overlaySent' | 'overlayReceived'>
  /** A click on the notification that replaces the bar where it cannot be shown. */
  onRecordRequested(): void
  onRecordingOpened(recordingId: string): void
}

const PAGE_LISTENS: BridgeNoteChannel = 'app:renderer-ready'
const LEVEL_ARRIVED: BridgeNoteChannel = 'meeting-overlay:level-received'

const CHANNELS = [
  PAGE_LISTENS,
  LEVEL_ARRIVED,
  'meetings:retry-mic',
  'meetings:overlay-interaction',
  'meetings:start',
  'meetings:stop',
  'meetings:open-summary',
  'meetings:dismiss-prompt',
  'meetings:open-system-audio-settings',
] as const

export function createMeetingBar(deps: MeetingBarDeps): MeetingBar {
  const { host, clock, diagnostics } = deps
  const options = { ...SIZES.prompt, takesPointer: true, channels: CHANNELS }
  const page = createOverlayPage(host.windows, 'meetingBar.html', options, () => {
    if (state.mode !== 'hidden') bringUp(state)
  })
  const attempts = latest()
  let state: MeetingOverlayState = { mode: 'hidden' }
  let wasMoved = false
  let clickedAt = -Infinity
  let cancelTimer = () => {}
  let withdrawNotification = () => {}

  const send = () => page.current()?.send('meeting-overlay:state', state)
  host.bridge.on(LEVEL_ARRIVED, diagnostics.overlayReceived)
  // The page may load, or load again, during a meeting.
  host.bridge.on(PAGE_LISTENS, () => {
    if (state.mode !== 'hidden') send()
  })

  /** Created on first use, because it costs memory and half a second. */
  function open() {
    if (page.current()) return
    page.open()
    wasMoved = false
    page.current()?.onMoved(() => {
      wasMoved = true
    })
  }

  async function place(size: { width: number; height: number }) {
    const overlay = page.current()
    if (!overlay) return
    const { x, y, width, height } = overlay.bounds()
    const centre = { x: x + Math.round(width / 2), y: y + Math.round(height / 2) }
    const area = await host.screen.workAreaNear(wasMoved ? centre : 'pointer')
    const within = (at: number, from: number, length: number) =>
      Math.max(from, Math.min(at, from + length))
    const corner = wasMoved
      ? {
          x: within(x, area.x, area.width - size.width),
          y: within(y, area.y, area.height - size.height),
        }
      : { x: area.x + area.width - size.width - MARGIN, y: area.y + MARGIN }
    return { x: Math.round(corner.x), y: Math.round(corner.y), ...size }
  }

  async function reveal(shown: ShownState) {
    const signal = attempts()
    open()
    if (!(await page.canShow())) {
      if (!signal.aborted) withdrawNotification = notify(shown)
      return
    }
    const bounds = await place(SIZES[shown.mode]).catch((error) =>
      // Its last place is better than none.
      console.warn('[meetingBar] the screen is unknown', error),
    )
    if (signal.aborted) return
    if (bounds) page.current()?.setBounds(bounds)
    send()
    page.current()?.show()
  }

  const bringUp = (shown: ShownState) =>
    void reveal(shown).catch((error) => console.error('[meetingBar] cannot be shown', error))

  /** Replaces the bar where it cannot be shown, so that nobody is recorded without a sign of it. */
  function notify(shown: ShownState): () => void {
    if (shown.mode === 'prompt') {
      return host.notifications.show({
        title: 'Record this meeting?',
        body: `${shown.app || 'A program'} uses the microphone. Click here to record.`,
        onClick: deps.onRecordRequested,
      })
    }
    const texts: Partial<Record<ShownState['mode'], [title: string, body: string]>> = {
      recording: [
        'Recording the meeting',
        'Stop it on the Recordings page. Click here to open that.',
      ],
      ready: ['Recording ready', 'Click here to read its summary.'],
      'mic-start-failed': ['Microphone didn’t start', 'The meeting is not recorded.'],
      'permission-needed': ['System audio permission needed', 'The meeting is not recorded.'],
    }
    const [title, body] = texts[shown.mode] ?? []
    if (!title || !body) return () => {}
    const onClick =
      'recordingId' in shown ? () => deps.onRecordingOpened(shown.recordingId) : undefined
    return host.notifications.show({ title, body, silent: true, onClick })
  }

  function show(next: MeetingOverlayState) {
    const wasMode = state.mode
    state = next
    cancelTimer()
    // A new microphone status needs no new place and no second notification.
    if (next.mode === wasMode && next.mode === 'recording') return void send()
    withdrawNotification()
    withdrawNotification = () => {}
    if (next.mode === 'hidden') {
      attempts.abort()
      send()
      cancelTimer = clock.after(FADE_MS, () => page.current()?.hide())
      return
    }
    bringUp(next)
    if (next.mode === 'ready') {
      cancelTimer = clock.after(READY_VISIBLE_MS, () => show({ mode: 'hidden' }))
    }
  }

  return {
    open,
    close() {
      cancelTimer()
      attempts.abort()
      withdrawNotification()
      page.close()
      wasMoved = false
      clickedAt = -Infinity
    },
    show,
    setLevel(rms) {
      const overlay = page.current()
      if (!overlay) return
      overlay.send('meeting-overlay:level', rms)
      diagnostics.overlaySent()
    },
    noteClick() {
      clickedAt = clock.monotonic()
    },
    wasJustClicked: () => clock.monotonic() - clickedAt < CLICK_MS,
  }
}
