/*
 * Works out from the address and the list which recording and tab to show, and returns functions
 * that change them by navigating. The only state is the id last shown, which keeps the choice
 * steady while the list grows.
 */
import { useState } from 'react'
import { useLocation, useNavigate } from '@renderer/kit/router/Router'
import type { RecordingsState } from './createRecordings'
import type { RecordingTab } from './detail/RecordingDetail'

/** The address names the recording; without one it is the newest, which stays while others are added. */
export function useShownRecording({
  recordings,
  isRead,
}: Pick<RecordingsState, 'recordings' | 'isRead'>) {
  const navigate = useNavigate()
  const query = new URLSearchParams(useLocation().search)
  const named = query.get('recording')
  const [shownId, setShownId] = useState<string>()

  const find = (wanted: string | null | undefined) => recordings?.find(({ id }) => id === wanted)
  // A named recording that is not in the list gives way to the one last shown, but not to the
  // newest.
  const recording = find(named) ?? find(shownId) ?? (named ? undefined : recordings?.[0])
  // Set during rendering, so React renders again at once; comparing the ids keeps that from
  // repeating without end.
  if (isRead && recording && recording.id !== shownId) setShownId(recording.id)

  const tab: RecordingTab = query.get('tab') === 'transcript' ? 'transcript' : 'summary'
  return {
    recording,
    tab,
    /** Whether somebody has chosen it. */
    isNamed: named !== null,
    show: (id: string, next: RecordingTab) =>
      navigate(`/recordings?recording=${encodeURIComponent(id)}&tab=${next}`),
    showNewest: () => navigate('/recordings', { replace: true }),
  }
}
