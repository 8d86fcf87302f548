/*
 * Renders one recording out of the state it is given and hands changes back through `library`,
 * holding no state of its own. The title, the controls and the chosen tab take what they need from
 * the same props, so a change in the store comes back as new props. Texts are looked up in
 * `state.transcripts` and `state.summaries` by the recording's id, and a missing entry means that
 * nothing has been read yet. The list entry fills in until then.
 */
import type { AudioChannel, ListedRecording } from '@shared/bridge'
import { RefreshCw } from 'lucide-react'
import { Button } from '@renderer/kit/controls/Button'
import { FormMessage } from '@renderer/kit/controls/FormMessage'
import { SpokenChange } from '@renderer/kit/controls/SpokenLine'
import { type TabItem, Tabs } from '@renderer/kit/controls/Tabs'
import { localValues } from '@renderer/kit/lib/storedValues'
import type { Recordings, RecordingsBridge, RecordingsState } from '../createRecordings'
import { NoteSender } from '../note/NoteSender'
import { RecordingAudioPlayer } from '../player/RecordingAudioPlayer'
import { RecordingFileButton } from '../player/RecordingFileButton'
import { RecordingStatus } from '../RecordingStatus'
import { formatRecordingTimestamp } from '../recordingTimes'
import { RecordingSummaryPanel } from '../summary/RecordingSummaryPanel'
import { stateMessage } from '../summary/summaryState'
import { nameOwners } from '../transcript/speakers'
import './RecordingDetail.css'
import { RecordingTitle } from './RecordingTitle'
import { TranscriptPanel } from './TranscriptPanel'

export type RecordingTab = 'summary' | 'transcript'

/**
 * The values are what `tab` is compared with below, and the order is that of the tabs on screen.
 */
const TABS: readonly TabItem<RecordingTab>[] = [
  { value: 'summary', label: 'Summary' },
  { value: 'transcript', label: 'Transcript' },
]

interface RecordingDetailProps {
  meetings: RecordingsBridge
  library: Recordings
  state: RecordingsState
  recording: ListedRecording
  /**
   * The parent holds the choice: a click on a tab calls `onTab`, and the content changes once a
   * new `tab` arrives.
   */
  tab: RecordingTab
  onTab(tab: RecordingTab): void
}

/**
 * In order of preference, since the first channel with sound is the one that is played. A
 * recording with just `me` and `them` plays `me`.
 */
const CHANNELS: readonly AudioChannel[] = ['mixed', 'me', 'them']

/** One recording: its sound, transcript and summary. */
export function RecordingDetail(props: RecordingDetailProps) {
  const { library, state, recording, tab, onTab } = props
  const { id, title, startedAt, message } = recording
  // The two panels exclude each other, so changing tabs unmounts the one that was open. An empty
  // `message` also falls back to the general failure text, because `||` is used and not `??`.
  return (
    <div className="recording-detail">
      <SpokenChange text={progressOf(recording)} />
      <header>
        <RecordingTitle title={title} onRename={(next) => library.rename(id, next)} />
        <p>
          {formatRecordingTimestamp(startedAt)} ·{' '}
          <RecordingStatus recording={recording} failure={message || 'Recording failed'} />
        </p>
        {state.detailError && <FormMessage role="alert">{state.detailError}</FormMessage>}
      </header>
      <RecordingControls {...props} />
      <Tabs
        className="recording-tabs"
        label="Recording detail"
        items={TABS}
        value={tab}
        onChange={onTab}
      >
        {tab === 'summary' ? (
          <SummaryTab {...props} />
        ) : (
          <TranscriptPanel recording={recording} reading={state.transcripts[id]} />
        )}
      </Tabs>
    </div>
  )
}

/** What somebody waits for, whichever tab is open. */
function progressOf({ status, summary }: ListedRecording): string {
  // The order matters: past the second check the recording is known to be ready, so the rest
  // speaks of the summary alone. A ready recording whose summary is `not_started` gives
  // 'Transcript is ready.', while a running or failed one gives an empty text.
  if (status === 'transcribing') return 'Transcribing the recording…'
  if (status !== 'ready') return ''
  if (summary.status === 'not_started') return 'Transcript is ready.'
  return summary.status === 'ready' ? 'Summary is ready.' : stateMessage(summary)
}

function SummaryTab({ library, state, recording: { id, summary: listed } }: RecordingDetailProps) {
  // Without an entry for this id all four defaults apply, so the panel counts as loading from the
  // first render, before `open` has stored anything.
  const {
    isLoading = true,
    state: read,
    summary = '',
    actionPoints = '',
  } = state.summaries[id] ?? {}
  // The state that was read wins over the listed one, which stands in until then. Speaker names
  // are put into the action points for display, and the store keeps the text as it was read.
  return (
    <RecordingSummaryPanel
      state={read ?? listed}
      summary={summary}
      actionPoints={nameOwners(id, actionPoints, localValues)}
      isLoading={isLoading}
      onToggleAction={(index, isDone) => void library.checkAction(id, index, isDone)}
      onRetry={() => void library.retrySummary(id)}
    />
  )
}

function RecordingControls({ meetings, library, state, recording }: RecordingDetailProps) {
  const { id, status, audio, durationMs } = recording
  // Undefined when no channel has sound. The player, the file button and Transcribe then all
  // disappear, while the sender stays.
  const channel = CHANNELS.find((each) => audio?.[each])
  // The sound of a running recording still grows, and nothing of it can be sent.
  if (status === 'recording') return null
  // Two sources are needed: `retranscribing` covers the time in which the request itself runs, and
  // the listed status covers a transcription that this page did not start.
  const isRunning = state.retranscribing === id || status === 'transcribing'
  // The channel is the player's key, so another channel mounts a new player and no playing state
  // is carried over. Transcribe is a child of the sender and appears where that one renders.
  return (
    <div className="recording-controls" role="region" aria-label="Recording controls">
      {channel && (
        <div className="recording-sound">
          <RecordingAudioPlayer
            key={channel}
            meetings={meetings}
            recordingId={id}
            channel={channel}
            durationMs={durationMs}
          />
          <RecordingFileButton meetings={meetings} recordingId={id} />
        </div>
      )}
      <NoteSender
        recording={recording}
        transcript={state.transcripts[id]}
        summary={state.summaries[id]}
      >
        {channel && (
          <Button variant="ghost" loading={isRunning} onClick={() => void library.retranscribe(id)}>
            {!isRunning && <RefreshCw />}
            Transcribe
          </Button>
        )}
      </NoteSender>
    </div>
  )
}
