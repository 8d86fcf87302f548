import type { ListedRecording } from '@shared/bridge'
import { Spinner } from '@renderer/kit/controls/Spinner'
import { formatRecordingDuration } from './recordingTimes'

interface RecordingStatusProps {
  recording: ListedRecording
  failure: string
}

/** How long it is, or what keeps it from being there. */
export function RecordingStatus({ recording, failure }: RecordingStatusProps) {
  const { status, durationMs } = recording
  if (status === 'ready') return <em>{formatRecordingDuration(durationMs)}</em>
  if (status === 'recording') return <em className="is-danger">Recording…</em>
  if (status === 'error') return <em className="is-danger">{failure}</em>
  return (
    <em>
      <Spinner />
      Transcribing…
    </em>
  )
}
