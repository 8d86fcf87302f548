/*
 * Shows the list of recordings, its loading, failed and empty states, and the tools beside its
 * heading. Everything is derived from the `RecordingsState` passed in, and clicks go out through
 * `actions`. Whether `actions` exists is also what tells the desktop app from a web page, so the
 * texts and disabled buttons depend on it.
 */
import type { ListedRecording } from '@shared/bridge'
import { FileMusic, Mic, Radio, SlidersHorizontal, Square } from 'lucide-react'
import { EmptyNote } from '@renderer/kit/controls/EmptyNote'
import { Button } from '@renderer/kit/controls/Button'
import { FormMessage } from '@renderer/kit/controls/FormMessage'
import { IconButton } from '@renderer/kit/controls/IconButton'
import { Spinner } from '@renderer/kit/controls/Spinner'
import { LongList } from '@renderer/kit/pages/LongList'
import { useSettingsNavigation } from '@renderer/services/workspace/useSettingsNavigation'
import type { RecordingsState } from '../createRecordings'
import { formatRecordingTimestamp } from '../recordingTimes'
import { RecordingCard } from './RecordingCard'
import './RecordingList.css'

interface RecordingListProps {
  state: RecordingsState
  /**
   * When it is undefined, no card is selected.
   */
  selectedId?: string
  /** Absent on a web page. */
  actions?: {
    select(id: string): void
    /**
     * Takes the whole recording, where `select` takes its id.
     */
    remove(recording: ListedRecording): void
    toggleRecording(): void
    importAudio(): void
  }
}

/** The entries of the list, or why there are none. */
export function RecordingList({ state, selectedId, actions }: RecordingListProps) {
  // `recordings` is null before the first reading and empty when there are none, and the two must
  // stay apart: one shows the loading line, the other the advice.
  const { recordings, listError, active, removing } = state
  // A failed reading sets `listError` and leaves `recordings` alone, so the error can stand above
  // a list read earlier. With an error, neither the loading line nor the empty note appears, since
  // nobody knows then whether there are recordings.
  return (
    <>
      {listError && <FormMessage role="alert">{listError}</FormMessage>}
      {!recordings && !listError && (
        <p className="recording-state is-loading">Loading recordings…</p>
      )}
      {recordings?.length === 0 && !listError && (
        <NoRecordings canRecord={!!actions} isDetecting={state.isDetecting} />
      )}
      {recordings && recordings.length > 0 && (
        <LongList
          items={recordings}
          wordsOf={({ title, startedAt }) => `${title} ${formatRecordingTimestamp(startedAt)}`}
        >
          {(recording) => (
            <RecordingCard
              recording={recording}
              isSelected={recording.id === selectedId}
              isActive={recording.id === active?.recordingId}
              isRemoving={removing.includes(recording.id)}
              onSelect={() => actions?.select(recording.id)}
              onDelete={() => actions?.remove(recording)}
            />
          )}
        </LongList>
      )}
    </>
  )
}

/** Beside the heading of the list. */
export function RecordingTools({ state, actions }: Pick<RecordingListProps, 'state' | 'actions'>) {
  const { openSettings } = useSettingsNavigation()
  const { isImporting, active } = state
  // Without a running recording the key is 'none', which gives 'Record'. The icon further down is
  // looked up by the same key, so a new status needs an entry in both tables.
  const recordLabel = { recording: 'Stop recording', finalizing: 'Finalizing…', none: 'Record' }[
    active?.status ?? 'none'
  ]
  // `!actions && '…'` gives false in the desktop app and the reason as text on a web page. The
  // settings button has no such condition because it needs no `actions`. The record button waits
  // while finalizing, when `toggleRecording` would return without doing anything.
  return (
    <>
      <IconButton
        variant="borderless"
        size="sm"
        aria-label={isImporting ? 'Transcribing audio file' : 'Import audio'}
        title="Transcribe MP3, WAV or M4A locally (up to two hours)"
        disabled={!actions && 'Audio import is available in the desktop app'}
        waiting={isImporting}
        onClick={actions?.importAudio}
      >
        {isImporting ? <Spinner /> : <FileMusic />}
      </IconButton>
      <IconButton
        variant="borderless"
        size="sm"
        aria-label="Meeting capture settings"
        title="Meeting capture settings"
        onClick={() => openSettings('meetings')}
      >
        <SlidersHorizontal />
      </IconButton>
      <IconButton
        variant="borderless"
        size="sm"
        className={active?.status === 'recording' ? 'recording-stop' : undefined}
        aria-label={recordLabel}
        title={recordLabel}
        disabled={!actions && 'Recording is available in the desktop app'}
        waiting={active?.status === 'finalizing'}
        onClick={actions?.toggleRecording}
      >
        {
          { recording: <Square />, finalizing: <Spinner />, none: <Mic /> }[
            active?.status ?? 'none'
          ]
        }
      </IconButton>
    </>
  )
}

interface NoRecordingsProps {
  /**
   * False on a web page, which then gets neither the advice nor the button.
   */
  canRecord: boolean
  isDetecting: boolean
}

function NoRecordings({ canRecord, isDetecting }: NoRecordingsProps) {
  const { openSettings } = useSettingsNavigation()
  // Ends both sentences below, hence the lower case at its start.
  const recordByHand = 'or use the record button above to capture a meeting manually.'
  const advice = isDetecting
    ? `Detection is on, so you’ll be prompted automatically, ${recordByHand}`
    : `Turn on meeting detection to get prompted automatically, ${recordByHand}`
  // The button is offered just where it would change something: recording is possible and
  // detection is still off.
  return (
    <EmptyNote isInList icon={<Radio />} title={<h2>No recordings yet</h2>}>
      <p>
        Meeting capture records both sides of a call — your microphone and the other participants'
        audio — and transcribes it locally.{' '}
        {canRecord ? advice : 'It is only available in the desktop app.'}
      </p>
      {canRecord && !isDetecting && (
        <Button onClick={() => openSettings('meetings')}>Enable meeting detection</Button>
      )}
    </EmptyNote>
  )
}
