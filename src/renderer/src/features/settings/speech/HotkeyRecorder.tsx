import { useEffect, useEffectEvent, useId, useRef, useState } from 'react'
import { Button } from '@renderer/kit/controls/Button'
import { useFocusReturn } from '@renderer/kit/controls/useFocusReturn'
import { isMac } from '@renderer/kit/lib/isMac'
import { isPlainKey, keyLabel, modifierLabels } from './hotkeyKeys'

interface HotkeyRecorderProps {
  value: readonly (string | number)[]
  /** Nothing listens for the keys. */
  isOff: boolean
  onChange(keys: string[]): void
  /** Keeps pressed keys from starting dictation. Returns a function that ends this. */
  pauseDictation(): () => void
}

/** Shows the keys that start dictation, and takes new ones. */
export function HotkeyRecorder(props: HotkeyRecorderProps) {
  const { value, isOff, onChange, pauseDictation } = props
  const [isRecording, setIsRecording] = useState(false)
  const changeButton = useRef<HTMLButtonElement>(null)
  const labels = value.map((key) => keyLabel(String(key), isMac()))

  if (isRecording) {
    return (
      <RecordingKeys
        pauseDictation={pauseDictation}
        findOpener={() => changeButton.current}
        onEnd={(keys) => {
          setIsRecording(false)
          if (keys) onChange(keys)
        }}
      />
    )
  }
  return (
    <div className="hotkey-recorder">
      <span role="img" aria-label={`Current shortcut: ${labels.join(' + ')}`}>
        {labels.length === 0 && <kbd>None</kbd>}
        {labels.map((label, place) => (
          <span key={place}>
            {place > 0 && '+'}
            <kbd>{label}</kbd>
          </span>
        ))}
      </span>
      <Button
        ref={changeButton}
        aria-label="Change shortcut"
        disabled={isOff && 'Turn on global dictation first.'}
        onClick={() => setIsRecording(true)}
      >
        Change
      </Button>
    </div>
  )
}

interface RecordingKeysProps extends Pick<HotkeyRecorderProps, 'pauseDictation'> {
  /** Has the focus again afterwards. */
  findOpener(): HTMLElement | null
  onEnd(keys?: string[]): void
}

/** Takes every key of the window, until the first one is released. */
function RecordingKeys({ pauseDictation, findOpener, onEnd }: RecordingKeysProps) {
  const promptId = useId()
  const [needsModifier, setNeedsModifier] = useState(false)
  const [pressed] = useState(() => new Set<string>())

  const handleKey = useEffectEvent((event: KeyboardEvent) => {
    event.preventDefault()
    event.stopImmediatePropagation()
    if (event.type === 'keydown') {
      if (event.code === 'Escape') onEnd()
      else if (!event.repeat && event.code) pressed.add(event.code)
      return
    }
    // The key that pressed the button is released only now.
    if (!pressed.has(event.code)) return
    const keys = [...pressed]
    pressed.clear()
    if (isPlainKey(keys)) setNeedsModifier(true)
    else onEnd(keys)
  })

  useFocusReturn(findOpener)
  const pause = useEffectEvent(pauseDictation)
  useEffect(() => pause(), [])

  useEffect(() => {
    const listen = (event: KeyboardEvent) => handleKey(event)
    window.addEventListener('keydown', listen, true)
    window.addEventListener('keyup', listen, true)
    // Keys that are released in another window are not heard of.
    const forget = () => pressed.clear()
    window.addEventListener('blur', forget)
    return () => {
      window.removeEventListener('blur', forget)
      window.removeEventListener('keydown', listen, true)
      window.removeEventListener('keyup', listen, true)
    }
  }, [pressed])

  return (
    <div className="hotkey-recorder hotkey-recorder--recording">
      <span id={promptId}>
        Press and hold your shortcut…
        {needsModifier && (
          <small role="alert">Include a modifier ({modifierLabels(isMac())})</small>
        )}
      </span>
      <Button
        autoFocus
        aria-label="Cancel recording shortcut"
        aria-describedby={promptId}
        onClick={() => onEnd()}
      >
        Cancel
      </Button>
    </div>
  )
}
