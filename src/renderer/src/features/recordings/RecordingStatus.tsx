/*
 * Turns a recording's status into one short line: a duration, a notice or a failure text chosen by
 * the caller.
 */
import type { ListedRecording } from '@shared/bridge'
import { Spinner } from '@renderer/kit/controls/Spinner'
import { formatRecordingDuration } from './recordingTimes'

interface RecordingStatusProps {
  recording: ListedRecording
  failure: string
}

/** The duration of a recording, or why it is not ready. */
export function RecordingStatus({ recording, failure }: RecordingStatusProps) {
  const { status, durationMs } = recording
  // The duration is shown only in this state.
  if (status === 'ready')
    return <span className="recording-status">{formatRecordingDuration(durationMs)}</span>
  if (status === 'recording') return <span className="recording-status is-danger">Recording…</span>
  if (status === 'error') return <span className="recording-status is-danger">{failure}</span>
  // Every status not handled above ends up here, so a newly added one would also read as
  // transcribing.
  return (
    <span className="recording-status">
      <Spinner />
      Transcribing…
    </span>
  )
}
