/*
 * Draws one entry of the list of recordings: title, start time, hints about sound that is missing,
 * and a status. It decides nothing itself, as selection, deletion and both busy flags come from
 * the parent through props.
 */
import type { ListedRecording } from '@shared/bridge'
import type { ReactNode } from 'react'
import { MicOff, Trash2, Users, VolumeX } from 'lucide-react'
import { IconButton } from '@renderer/kit/controls/IconButton'
import { ListItemCard } from '@renderer/kit/controls/ListItemCard'
import { Spinner } from '@renderer/kit/controls/Spinner'
import { RecordingStatus } from '../RecordingStatus'
import { formatRecordingTimestamp } from '../recordingTimes'

interface RecordingCardProps {
  recording: ListedRecording
  isSelected: boolean
  /** It is being made: nobody can delete it now. */
  isActive: boolean
  /**
   * The entry stays in the list while its deletion runs, so the card has to show that.
   */
  isRemoving: boolean
  onSelect(): void
  onDelete(): void
}

/**
 * `disabled` gets either false or the reason as text. While a deletion runs, 'Deleting…' takes the
 * place of the recording's status and the button waits, so the two never contradict each other.
 */
export const RecordingCard = ({
  recording,
  isSelected,
  isActive,
  isRemoving,
  onSelect,
  onDelete,
}: RecordingCardProps) => (
  <ListItemCard
    selected={isSelected}
    tooltip={recording.title}
    onSelect={onSelect}
    action={
      <IconButton
        variant="borderless"
        size="xs"
        aria-label="Delete recording"
        title="Delete recording"
        disabled={isActive && 'It is still being recorded. Stop it first.'}
        waiting={isRemoving}
        onClick={onDelete}
      >
        <Trash2 />
      </IconButton>
    }
  >
    <b>{recording.title}</b>
    <span>
      <time>{formatRecordingTimestamp(recording.startedAt)}</time>
      <MissingSound {...recording} />
      {isRemoving ? (
        <span className="recording-status">
          <Spinner />
          Deleting…
        </span>
      ) : (
        <RecordingStatus recording={recording} failure="Failed" />
      )}
    </span>
  </ListItemCard>
)

/**
 * The three checks are independent, so a card can show none or several of the hints. Sound is
 * reported missing just for the exact values 'none' and 'unavailable'; any other value shows no
 * hint.
 */
function MissingSound({ keepAudio, micAudio, systemAudio }: ListedRecording) {
  return (
    <>
      {!keepAudio && (
        <Hint text="No audio is kept for this recording">
          <VolumeX />
        </Hint>
      )}
      {micAudio === 'none' && (
        <Hint text="Your microphone wasn't captured for this recording" isBad>
          <MicOff />
        </Hint>
      )}
      {systemAudio === 'unavailable' && (
        <Hint text="Other participants' audio wasn't captured for this recording">
          <Users />
        </Hint>
      )}
    </>
  )
}

interface HintProps {
  text: string
  isBad?: boolean
  children: ReactNode
}

/**
 * The icon has no text of its own, so the same sentence serves as its accessible name and as its
 * tooltip.
 */
const Hint = ({ text, isBad, children }: HintProps) => (
  <i role="img" aria-label={text} title={text} className={isBad ? 'is-danger' : undefined}>
    {children}
  </i>
)
