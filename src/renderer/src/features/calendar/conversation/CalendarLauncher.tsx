/*
 * Shows the closed conversation as the large orb with at most one bubble. What a person is saying
 * comes first, then an error, then the beginning of the answer, then a line that an answer has
 * ended unseen. Apart from the capture, each bubble offers a way to open the conversation. Nothing
 * is stored here; it all follows from the props.
 */
import { MessageCircle } from 'lucide-react'
import { useRef } from 'react'
import { RecordingMeter } from '@renderer/features/recordings'
import { IconButton } from '@renderer/kit/controls/IconButton'
import './CalendarLauncher.css'
import { CalendarOrb } from './CalendarOrb'
import { orbMode, type TalkState } from './orbState'
import { useFollowText } from './useFollowText'

interface CalendarLauncherProps {
  state: TalkState
  /** What somebody says, and how loud. */
  spoken: string
  level: number
  /** The beginning of the answer. */
  preview: string
  onRecord(): void
  onOpen(): void
}

/** The calendar's conversation while it is closed: its button, and what there is to know. */
export function CalendarLauncher(props: CalendarLauncherProps) {
  const { state, level, onRecord, onOpen } = props
  return (
    <div className="calendar-launcher">
      <Bubble {...props} />
      <div className="calendar-launcher-buttons">
        <CalendarOrb {...{ state, level, onRecord }} isLarge onToggle={onOpen} />
        {/* Not everybody can or wants to speak where they are. */}
        {orbMode(state) === 'record' && (
          <IconButton
            variant="borderless"
            aria-label="Open Calendar conversation"
            title="Type instead"
            onClick={onOpen}
          >
            <MessageCircle />
          </IconButton>
        )}
      </div>
    </div>
  )
}

/**
 * The order of the returns is the order of importance. With an error and a preview at once, only
 * the error shows, and `unseen` gets its own line only when there is no preview to carry it.
 */
function Bubble({ state, spoken, level, preview, onOpen }: CalendarLauncherProps) {
  const { error, isWorking, phase, unseen } = state
  if (phase !== 'idle') return <CaptureBubble {...{ phase, spoken, level }} />
  if (error) {
    return (
      <button type="button" className="calendar-bubble is-error" onClick={onOpen}>
        {error}
        <span className="visually-hidden"> Open the conversation to type instead.</span>
      </button>
    )
  }
  if (preview) return <PreviewBubble {...{ isWorking, preview, unseen, onOpen }} />
  if (!unseen) return null
  return (
    <button type="button" className="calendar-bubble calendar-bubble-foot" onClick={onOpen}>
      <i />
      {unseen === 'ready' ? 'Reply ready' : 'Calendar stopped'} · Open conversation
    </button>
  )
}

/**
 * Each bar's share of the loudness, highest in the middle.
 */
const BARS = [0.45, 0.8, 1, 0.7, 0.5]

function CaptureBubble({
  phase,
  spoken,
  level,
}: Pick<CalendarLauncherProps, 'spoken' | 'level'> & Pick<TalkState, 'phase'>) {
  // A level of 0.2 already counts as full. At 0.1 the loudness is 0.5 and the bars become 5, 7, 9,
  // 7 and 6; in silence all are 3, and the middle one ends at 14.
  const loudness = Math.min(1, level * 5)
  // Has no entry for recording, which is handled before the lookup. The idle entry only completes
  // the type, since `Bubble` does not come here when idle.
  const waiting = { starting: 'Starting…', transcribing: 'Finishing…', idle: '' }
  return (
    <div className="calendar-bubble calendar-bubble--capture">
      {phase === 'recording' && (
        <RecordingMeter heights={BARS.map((bar) => 3 + Math.round(loudness * 11 * bar))} />
      )}
      <p>{phase === 'recording' ? spoken || 'Listening…' : spoken || waiting[phase]}</p>
    </div>
  )
}

function PreviewBubble({
  isWorking,
  preview,
  unseen,
  onOpen,
}: Pick<CalendarLauncherProps, 'preview' | 'onOpen'> & Pick<TalkState, 'isWorking' | 'unseen'>) {
  const box = useRef<HTMLParagraphElement>(null)
  // The text is handed over only while the answer is still being written; afterwards the hook gets
  // null.
  useFollowText(box, isWorking ? preview : null)
  return (
    <div className="calendar-bubble">
      <p ref={box}>{preview}</p>
      <button type="button" className="calendar-bubble-foot" onClick={onOpen}>
        {(isWorking || unseen === 'ready') && <i />}
        {isWorking ? 'Calendar is replying · Open conversation' : 'Open conversation'}
      </button>
    </div>
  )
}
