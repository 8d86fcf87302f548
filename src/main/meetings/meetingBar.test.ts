import { createTestHost, type TestHost, type TestOverlay } from '@loomwell/desktop-host/testing'
import { createTestClock, type TestClock } from '@shared/testing/testClock'
import { beforeEach, expect, it } from 'vitest'
import { createMeetingBar, type MeetingBar } from './meetingBar'

const ready = { mode: 'ready', recordingId: 'a' } as const
const recording = { mode: 'recording', recordingId: 'a', startedAtMs: 0 } as const
const nothing = () => {}

let host: TestHost
let clock: TestClock
let bar: MeetingBar
let overlay: TestOverlay

beforeEach(async () => {
  host = createTestHost()
  host.machine.workArea = { x: 0, y: 30, width: 1000, height: 700 }
  clock = createTestClock()
  const diagnostics = { overlaySent: nothing, overlayReceived: nothing }
  bar = createMeetingBar({
    host,
    clock,
    diagnostics,
    onRecordRequested: nothing,
    onRecordingOpened: nothing,
  })
  bar.show({ mode: 'prompt' })
  await clock.advance(0)
  const [made] = host.windows.overlays
  if (!made) throw new Error('There is no bar.')
  overlay = made
})

it('stands in the corner until a person moves it, and stays whole on their screen', async () => {
  expect(overlay.bounds()).toEqual({ x: 928, y: 46, width: 56, height: 130 })
  bar.show(recording)
  await clock.advance(0)
  expect(overlay.bounds()).toEqual({ x: 928, y: 46, width: 56, height: 182 })
  overlay.drag({ x: 970, y: 690 })
  bar.show({ mode: 'mic-start-failed' })
  await clock.advance(0)
  expect(overlay.bounds()).toEqual({ x: 660, y: 674, width: 340, height: 56 })
})

it('goes when there is nothing to say, and does not flicker in between', async () => {
  bar.show({ mode: 'hidden' })
  await clock.advance(200)
  bar.show(ready)
  await clock.advance(29_000)
  expect(overlay.isShown).toBe(true)
  await clock.advance(1300)
  expect(overlay.isShown).toBe(false)
})

it('tells its page again when the page begins anew', async () => {
  bar.show(recording)
  await clock.advance(0)
  overlay.window.sent.length = 0
  overlay.window.note('app:renderer-ready')
  expect(overlay.window.sent).toEqual([['meeting-overlay:state', recording]])
})

it('comes back when its page is lost during a recording', async () => {
  bar.show(recording)
  await clock.advance(0)
  overlay.crash()
  await clock.advance(0)
  expect(host.windows.overlays.at(-1)).not.toBe(overlay)
  expect(host.windows.overlays.at(-1)?.isShown).toBe(true)
})

it('says by notification what it has no place to show', async () => {
  Object.assign(overlay, { isSupported: async () => false })
  bar.show(recording)
  await clock.advance(0)
  const [shown] = host.shownNotifications
  expect(shown).toMatchObject({ title: 'Recording the meeting', isWithdrawn: false })
  bar.show({ mode: 'hidden' })
  expect(shown?.isWithdrawn).toBe(true)
})

it('is known for a moment as what was clicked', async () => {
  bar.noteClick()
  expect(bar.wasJustClicked()).toBe(true)
  await clock.advance(750)
  expect(bar.wasJustClicked()).toBe(false)
})
