import type { ActiveRecordingState, LoomwellBridge } from '@shared/bridge'
import { useEffect, useState } from 'react'
import { onceSeen } from '@renderer/kit/lib/firstScreen'
import { usePlatform } from '@renderer/services/session/platform'

/** Tells which recording is running, now and after each change. Returns a function that ends this. */
export function followActiveRecording(
  meetings: Pick<LoomwellBridge['meetings'], 'getActive' | 'onRecordingState'>,
  tell: (active: ActiveRecordingState | null) => void,
): () => void {
  let active: ActiveRecordingState | null = null
  const heardOf = new Set<string>()
  const end = meetings.onRecordingState(({ recordingId, status }) => {
    heardOf.add(recordingId)
    if (status === 'recording' || status === 'finalizing') active = { recordingId, status }
    else if (active?.recordingId === recordingId) active = null
    tell(active)
  })
  meetings.getActive().then(
    (found) => {
      // An event that arrived meanwhile is newer.
      if (!found || active || heardOf.has(found.recordingId)) return
      active = found
      tell(active)
    },
    () => undefined,
  )
  return end
}

/** Whether a meeting is being recorded, for pages that say so. */
export function useIsRecording(): boolean {
  const { bridge } = usePlatform()
  const [isRecording, setIsRecording] = useState(false)
  useEffect(
    () =>
      bridge &&
      onceSeen(() =>
        followActiveRecording(bridge.meetings, (active) =>
          setIsRecording(active?.status === 'recording'),
        ),
      ),
    [bridge],
  )
  return isRecording
}
