/*
 * Draws the field, buttons and notices for writing to the calendar, and puts a line with the
 * spoken words in place of the field while a capture runs. It keeps no draft or phase of its own:
 * `state` and the other props decide which parts appear, and typing or pressing goes back up
 * through the callbacks. The send key and the buttons share one reason for refusing, so they agree
 * on when a message may go. The parent passes in the orb, which stays in the row of buttons in
 * every phase.
 */
import { ArrowUp, CornerUpRight, Square } from 'lucide-react'
import { type KeyboardEvent, type ReactNode, useEffect, useRef } from 'react'
import { ApproveModePicker, type ComposerApproval } from '@renderer/features/chat'
import { Button } from '@renderer/kit/controls/Button'
import { ComposerBox, RoundButton } from '@renderer/kit/controls/ComposerBox'
import { IconButton } from '@renderer/kit/controls/IconButton'
import { focusAtEnd } from '@renderer/kit/lib/focusAtEnd'
import { isSendKey } from '@renderer/kit/lib/isSendKey'
import { offerFocus } from '@renderer/kit/lib/offerFocus'
import './CalendarComposer.css'
import type { TalkState } from './orbState'

interface CalendarComposerProps {
  approval: ComposerApproval
  state: TalkState
  spoken: string
  draft: string
  /** Nobody has said anything here yet. */
  isEmpty: boolean
  /** A turn runs. */
  isBusy: boolean
  /** Stands beside the buttons. */
  orb: ReactNode
  /**
   * Gets the whole text of the field, not the piece that changed.
   */
  onDraftChange(draft: string): void
  onSubmit(): void
  onRetry(): void
  onTakeBack(): void
  onStop(): void
  onSetUpVoice(): void
}

/** Writes to the calendar, or shows what somebody says to it. */
export function CalendarComposer(props: CalendarComposerProps) {
  const { approval, state, draft, isBusy, orb, onDraftChange, onSubmit, onStop } = props
  const field = useRef<HTMLTextAreaElement>(null)
  // True for starting, recording and transcribing alike, so the field stays away until the capture
  // is over.
  const isCapturing = state.phase !== 'idle'
  const hasDraft = draft.trim() !== ''
  // The first obstacle to sending, or false when there is none. An unconfirmed message comes
  // before an empty field: with both, people read that they must decide about the old message. A
  // draft of blanks alone counts as empty.
  const missing =
    (state.isUnconfirmed && 'Decide first what becomes of your last message.') ||
    (!hasDraft && 'Write a message first.')
  // Runs on mounting and whenever a capture starts or ends. The field was not mounted during the
  // capture, so it cannot have kept the focus; the caret goes to the end, behind any words that
  // speaking has added.
  useEffect(() => {
    if (!isCapturing)
      offerFocus(field.current, (shown) => focusAtEnd(shown, { preventScroll: true }))
  }, [isCapturing])

  /** The pressed buttons disappear, and people go on writing. */
  const thenWrite = (act: () => void) => () => {
    act()
    offerFocus(field.current)
  }

  function sendByKey(event: KeyboardEvent) {
    if (!isSendKey(event)) return
    // Comes before the check, so that a send key that may not send yet does not put a line break
    // into the draft either.
    event.preventDefault()
    if (!missing && !state.isDisabled) onSubmit()
  }

  return (
    <ComposerBox>
      <ComposerHint {...props} />
      <ComposerAlerts
        state={state}
        onRetry={thenWrite(props.onRetry)}
        onTakeBack={thenWrite(props.onTakeBack)}
      />
      {isCapturing ? (
        <CaptureLine {...props} />
      ) : (
        <textarea
          ref={field}
          aria-label="Message Calendar"
          placeholder="Message Calendar…"
          rows={2}
          value={draft}
          // Switched off, it would lose the focus.
          readOnly={state.isDisabled}
          onChange={({ target }) => onDraftChange(target.value)}
          onKeyDown={sendByKey}
        />
      )}
      <div className="composer-actions">
        <ApproveModePicker {...approval} helps={MODE_HELPS} />
        <span className="composer-space" />
        {orb}
        {isBusy && !isCapturing && hasDraft && (
          <IconButton
            variant="borderless"
            aria-label="Steer (redirect the running turn)"
            title="Enter to steer"
            disabled={missing}
            waiting={state.isDisabled}
            onClick={thenWrite(onSubmit)}
          >
            <CornerUpRight />
          </IconButton>
        )}
        {isBusy && (
          <RoundButton isStop label="Stop response" onClick={thenWrite(onStop)}>
            <Square />
          </RoundButton>
        )}
        {!isBusy && !isCapturing && (
          <RoundButton
            label="Send"
            disabled={missing}
            waiting={state.isDisabled}
            onClick={thenWrite(onSubmit)}
          >
            <ArrowUp />
          </RoundButton>
        )}
      </div>
    </ComposerBox>
  )
}

function ComposerHint({ state, isEmpty, onSetUpVoice }: CalendarComposerProps) {
  const { canSetUpVoice, error, isUnconfirmed, phase } = state
  // An invitation for the empty conversation only. It makes room as soon as a capture, an error or
  // an unconfirmed message needs the attention.
  if (!isEmpty || phase !== 'idle' || error || isUnconfirmed) return null
  return (
    <p className="calendar-composer-note">
      Ask about your schedule or what to change, like “What’s on tomorrow?” or “Move my 3pm to
      Friday”.
      {canSetUpVoice && (
        <>
          {' '}
          <Button variant="link" onClick={onSetUpVoice}>
            Set up voice
          </Button>{' '}
          to talk instead.
        </>
      )}
    </p>
  )
}

function ComposerAlerts({
  state,
  onRetry,
  onTakeBack,
}: Pick<CalendarComposerProps, 'state' | 'onRetry' | 'onTakeBack'>) {
  const { error, isUnconfirmed } = state
  // The two conditions are independent. An error alone shows its text without buttons, an
  // unconfirmed message alone shows the general sentence with both buttons, and together the
  // error's text stands above the buttons.
  if (!error && !isUnconfirmed) return null
  return (
    <div className="calendar-composer-note" role="alert">
      <p className={error && 'is-error'}>{error || 'Your last message may not have been sent.'}</p>
      {isUnconfirmed && (
        <div>
          <Button onClick={onRetry}>Retry sending</Button>
          <Button variant="ghost" onClick={onTakeBack}>
            Edit message
          </Button>
        </div>
      )}
    </div>
  )
}

/**
 * Words already heard win over either placeholder, so "Finishing transcription…" appears only if
 * none have come yet. "Listening…" also covers the starting phase, but the mark turns live only
 * once recording has begun.
 */
const CaptureLine = ({ state, spoken }: Pick<CalendarComposerProps, 'state' | 'spoken'>) => (
  <p className="calendar-capture">
    <i className={state.phase === 'recording' ? 'is-live' : undefined} />
    {spoken || (state.phase === 'transcribing' ? 'Finishing transcription…' : 'Listening…')}
  </p>
)

/**
 * Can stand below the component that uses it, because it is read when that renders, after the
 * module has loaded.
 */
const MODE_HELPS = {
  manual: 'Review calendar changes before they run',
  auto_review: 'An independent guard reviews every calendar change',
}
