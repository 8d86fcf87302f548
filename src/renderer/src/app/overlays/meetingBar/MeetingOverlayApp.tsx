import { useEffect, useRef, useState } from 'react'
import type { MeetingOverlayState } from '@shared/bridge'
import { useClock } from '@renderer/kit/controls/useClock'
import { formatElapsed } from './elapsedTime'
import { type BarAction, MeetingOverlayBar } from './MeetingOverlayBar'
import { barHeights, follow, loudnessOf, SILENT_METER } from './meter'

const bridge = window.meetingOverlay

function quietly(what: string, answer: Promise<unknown> | undefined) {
  answer?.catch((error) => console.error(`[meeting-overlay] ${what} failed`, error))
}

/** Follows what the program says of the meeting, and hands on what a person presses. */
export function MeetingOverlayApp() {
  const [state, setState] = useState<MeetingOverlayState>({ mode: 'hidden' })
  const [busy, setBusy] = useState<BarAction | null>(null)
  const isRecording = state.mode === 'recording'
  const heights = useMeter(isRecording)
  const now = useClock(isRecording)
  const elapsed = formatElapsed(isRecording ? now - state.startedAtMs : 0)

  useEffect(() => {
    const stop = bridge?.onState((next) => {
      setBusy(null)
      setState(next)
    })
    window.loomwell?.app.signalReady()
    return stop
  }, [])

  function run(action: BarAction, request: (() => Promise<unknown>) | undefined) {
    setBusy(action)
    request?.().catch((error) => {
      console.error(`[meeting-overlay] ${action} failed`, error)
      setBusy((current) => (current === action ? null : current))
    })
  }
  const recordingId = 'recordingId' in state ? state.recordingId : ''

  return (
    <MeetingOverlayBar
      state={state}
      elapsed={elapsed}
      heights={heights}
      busy={busy}
      onPress={() => quietly('interaction marker', bridge?.noteInteraction())}
      onStart={() => run('start', bridge?.start)}
      onStop={() => run('stop', bridge?.stop)}
      onDismiss={() => run('dismiss', bridge?.dismiss)}
      onOpenSummary={() => run('summary', async () => bridge?.openSummary(recordingId))}
      onRetryMicrophone={() => quietly('microphone retry', bridge?.retryMic(recordingId))}
      onOpenSettings={() =>
        quietly('openSystemAudioSettings', window.loomwell?.meetings.openSystemAudioSettings())
      }
    />
  )
}

/** Each picture of the bar costs the machine something, so it moves 20 times a second. */
const STEP_MS = 50
const FRAMES = 3

/** Heights of the meter's bars; it rests when nothing moves. */
function useMeter(isRecording: boolean): readonly number[] {
  const rms = useRef(0)
  const loudness = useRef(0)
  const [heights, setHeights] = useState(SILENT_METER)

  useEffect(
    () =>
      window.meetingOverlay?.onLevel((level) => {
        rms.current = level
      }),
    [],
  )

  useEffect(() => {
    if (!isRecording) rms.current = 0
    const timer = setInterval(() => {
      const target = isRecording ? loudnessOf(rms.current) : 0
      loudness.current = follow(loudness.current, target, FRAMES)
      const next = barHeights(loudness.current, performance.now())
      setHeights((shown) => (next.every((height, place) => height === shown[place]) ? shown : next))
      if (!isRecording && loudness.current === 0) clearInterval(timer)
    }, STEP_MS)
    return () => clearInterval(timer)
  }, [isRecording])

  return heights
}
