/*
 * Chooses what stands in the transcript's place: a state message, a failure, a loading line or the
 * text. The recording's status is asked first and the reading second, since a running or
 * unfinished recording has no complete text to wait for.
 */
import type { ListedRecording } from '@shared/bridge'
import { FormMessage } from '@renderer/kit/controls/FormMessage'
import { Spinner } from '@renderer/kit/controls/Spinner'
import type { TranscriptReading } from '../createRecordings'
import { RecordingTranscript } from '../transcript/RecordingTranscript'

interface TranscriptPanelProps {
  recording: ListedRecording
  reading?: TranscriptReading
}

/** The transcript, as far as there is one: a failed recording may have a part of it. */
export function TranscriptPanel({ recording, reading }: TranscriptPanelProps) {
  const { id, status, message, transcriptEmpty, keepAudio } = recording
  // `transcriptEmpty` outranks any text that was read.
  const text = transcriptEmpty ? '' : (reading?.text ?? '')
  // Blank text leaves an empty string here, which React renders as nothing and which lets the `||`
  // at the end pick the explanation. Other text is passed on untrimmed.
  const transcript = text.trim() && <RecordingTranscript recordingId={id} text={text} />

  if (status === 'recording') {
    return (
      <p className="recording-state">
        Recording in progress — the transcript will appear here once it finishes.
      </p>
    )
  }
  if (status === 'transcribing') {
    return (
      <p className="recording-state">
        <Spinner />
        Transcribing the recording…
      </p>
    )
  }
  // Comes before the check of `reading`, so the failure is shown at once and a partial transcript
  // joins it when read.
  if (status === 'error') {
    return (
      <>
        <FormMessage className="recording-state">
          {message || 'This recording failed, so no transcript was produced.'}
        </FormMessage>
        {transcript}
      </>
    )
  }
  if (!reading) return <p className="recording-state is-loading">Loading transcript…</p>
  // An empty `error` counts as none.
  if (reading.error) return <FormMessage role="alert">{reading.error}</FormMessage>
  return (
    transcript || (
      <p className="recording-state">
        No transcript was produced. The microphone may have stopped during the recording (for
        example after the computer went to sleep).
        {keepAudio && ' The recorded audio was still saved.'}
      </p>
    )
  )
}
