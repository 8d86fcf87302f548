import { ArrowUp, Square } from 'lucide-react'
import { type KeyboardEvent, type ReactNode, useEffect, useEffectEvent, useRef } from 'react'
import { ComposerBox, RoundButton } from '@renderer/kit/controls/ComposerBox'
import { focusAtEnd } from '@renderer/kit/lib/focusAtEnd'
import { isSendKey } from '@renderer/kit/lib/isSendKey'
import { offerFocus } from '@renderer/kit/lib/offerFocus'

interface BuilderComposerProps {
  label: string
  placeholder: string
  sendLabel: string
  stopLabel: string
  /** Whoever shows the field keeps its text, so that it outlasts the page. */
  text: string
  onChange(text: string): void
  onSend(): void
  onStop(): void
  /** The Builder works: it can be stopped, and takes no message. */
  isWorking: boolean
  /** Nothing can be sent or stopped for now. People can write all the same. */
  isWaiting: boolean
  /** Nothing can be written here, for the reason given as `obstacle`. */
  isLocked?: boolean
  /** Why nothing can be sent. */
  obstacle?: string | false
  /** Stands below the text. */
  hint?: ReactNode
  autoFocus?: boolean
}

/** Tells a Builder what to change. */
export function BuilderComposer(props: BuilderComposerProps) {
  const { label, placeholder, text, isWorking, isWaiting, isLocked = false, obstacle, hint } = props
  const field = useRef<HTMLTextAreaElement>(null)
  const hasText = text.trim() !== ''
  const appear = useEffectEvent(() => {
    if (props.autoFocus) offerFocus(field.current, focusAtEnd)
  })
  useEffect(() => appear(), [])

  /** The pressed button goes, and would take the focus with it. */
  function andFocusField(act: () => void) {
    offerFocus(field.current)
    act()
  }
  function onKeyDown(event: KeyboardEvent) {
    if (!isSendKey(event)) return
    event.preventDefault()
    if (hasText && !obstacle) props.onSend()
  }

  return (
    <ComposerBox>
      <textarea
        ref={field}
        aria-label={label}
        placeholder={placeholder}
        rows={2}
        disabled={isLocked}
        value={text}
        onChange={({ target }) => props.onChange(target.value)}
        onKeyDown={onKeyDown}
      />
      <div className="composer-actions">
        {hint && <small>{hint}</small>}
        <span className="composer-space" />
        {isWorking ? (
          <RoundButton
            isStop
            label={props.stopLabel}
            waiting={isWaiting}
            onClick={() => andFocusField(props.onStop)}
          >
            <Square />
          </RoundButton>
        ) : (
          <RoundButton
            label={props.sendLabel}
            disabled={obstacle || (!hasText && 'Write a message first.')}
            waiting={isWaiting}
            onClick={() => andFocusField(props.onSend)}
          >
            <ArrowUp />
          </RoundButton>
        )}
      </div>
    </ComposerBox>
  )
}
