/*
 * Turns a recording's texts and the chosen people into a note and gives it to the shared hand-off.
 * `NoteSender` waits for a connection and a hand-off, and `Sender` holds the recipients and sends.
 * `textsToSend` decides both whether the button is enabled and what goes into the note, so the two
 * follow one rule.
 */
import type { ListedRecording } from '@shared/bridge'
import { type ReactNode, useRef, useState } from 'react'
import { useStore } from 'zustand'
import { Button } from '@renderer/kit/controls/Button'
import { FormMessage } from '@renderer/kit/controls/FormMessage'
import { localValues } from '@renderer/kit/lib/storedValues'
import { useSaving } from '@renderer/kit/lib/useSaving'
import type { DirectoryUser } from '@renderer/services/loomwell/teamDirectory'
import { formatLoomwellError } from '@renderer/services/loomwell/transport'
import { type Connection, useConnection } from '@renderer/services/session/connection'
import type { SummaryReading, TranscriptReading } from '../createRecordings'
import { nameOwners } from '../transcript/speakers'
import type { NoteHandOff } from './createNoteHandOff'
import type { MeetingNote } from './meetingNote'
import { useNoteHandOff } from './NoteHandOffScope'
import './NoteSender.css'
import { nameOf, RecordingRecipientPicker } from './RecordingRecipientPicker'

interface NoteSenderProps {
  recording: ListedRecording
  transcript?: TranscriptReading
  summary?: SummaryReading
  /** What else is done with the recording, in the same line. */
  children?: ReactNode
}

/** Hands what came of a meeting to a new chat, with the people whom it is meant for. */
export function NoteSender(props: NoteSenderProps) {
  const connection = useConnection()
  const handOff = useNoteHandOff()
  // Split from `Sender` so that its hooks can count on both values. If either is null nothing is
  // rendered, the children included.
  return connection && handOff && <Sender {...props} {...{ connection, handOff }} />
}

interface SenderProps extends NoteSenderProps {
  connection: Connection
  handOff: NoteHandOff
}

function Sender(props: SenderProps) {
  const { recording, transcript, summary, children, connection, handOff } = props
  const [recipients, setRecipients] = useState<readonly DirectoryUser[]>([])
  const sender = useRef<HTMLDivElement>(null)
  // The store belongs to the hand-off and not to this component, so a sending begun from another
  // recording is seen here too.
  const sendingId = useStore(handOff.store, ({ recordingId }) => recordingId)
  const { save, error } = useSaving({ failure: formatLoomwellError })
  // A function, because it is needed at two times: while rendering, to enable the button, and
  // again at the click.
  const findTexts = () => textsToSend(recording.id, transcript, summary)

  function send() {
    const { id, title, startedAt, endedAt } = recording
    // Somebody may just have named a speaker.
    const texts = findTexts()
    if (!texts) return
    // A start time that cannot be parsed is replaced by the present one. Without recipients the
    // spread gets false and adds nothing, so the key is absent rather than an empty list.
    const note: MeetingNote = {
      recordingId: id,
      title,
      // Its files are named by it, also when they are sent once more.
      startedAt: Number.isNaN(Date.parse(startedAt)) ? new Date().toISOString() : startedAt,
      endedAt,
      ...texts,
      ...(recipients.length > 0 && {
        recipients: recipients.map((user) => ({ name: nameOf(user), email: user.email })),
      }),
    }
    // Handed over as a function, so that it answers for the moment it is called and not for the
    // click. Once this component is unmounted the ref is null and the answer is false.
    const isWatched = () => sender.current?.checkVisibility() ?? false
    void save(() => handOff.send(note, isWatched))
  }

  // The hand-off names one recording at a time. If that is 'r1', the button of 'r1' shows loading
  // and its recipients are locked, while that of 'r2' is disabled with a reason. Null leaves both
  // free.
  const isSending = sendingId === recording.id
  const isOtherSent = sendingId !== null && !isSending
  const hasRecipients = recipients.length > 0
  return (
    <>
      <div ref={sender} className="note-sender">
        <RecordingRecipientPicker
          connection={connection}
          picked={recipients}
          onPick={setRecipients}
          disabled={isSending}
        />
        <Button
          variant="primary"
          aria-label={`${hasRecipients ? 'Share' : 'Upload'} meeting Recording transcript and summary to Chat`}
          loading={isSending}
          disabled={
            (isOtherSent && 'A meeting note handoff is already in progress.') ||
            (!findTexts() && 'There is no transcript or summary yet.')
          }
          onClick={send}
        >
          {hasRecipients ? 'Share' : 'Upload'}
        </Button>
        {children}
      </div>
      {error && (
        <FormMessage className="note-sender-error" role="alert">
          {error}
        </FormMessage>
      )}
    </>
  )
}

/** The transcript and the newest summary with its action points; null while there is neither. */
function textsToSend(
  recordingId: string,
  transcript?: TranscriptReading,
  summary?: SummaryReading,
): Pick<MeetingNote, 'summary' | 'transcript'> | null {
  const spoken = transcript?.text ?? ''
  // A stale summary keeps its old text on screen, but that text is not sent. The same goes for one
  // that is still loading.
  const isNewest = summary?.state?.status === 'ready' && !summary.isLoading
  const told = isNewest ? summary.summary : ''
  // Text of nothing but spaces counts as none.
  if (!spoken.trim() && !told.trim()) return null
  // Speaker names are looked up at each call, which is why `send` asks for the texts again.
  const actionPoints = nameOwners(recordingId, summary?.actionPoints ?? '', localValues)
  // Action points go along as part of a summary and are left out without one, even when they have
  // text.
  const hasActions = told.trim() !== '' && actionPoints.trim() !== ''
  // `x.trim() && x` gives an empty string for blank text and otherwise the text with its own
  // spacing. The summary 'Agreed.' with the action point '- Call back' becomes 'Agreed.', the
  // heading and '- Call back', with a blank line between them.
  return {
    transcript: spoken.trim() && spoken,
    summary: hasActions ? `${told}\n\n## Action Points\n\n${actionPoints}` : told.trim() && told,
  }
}
