/*
 * Starts and stops dictation with one button and adds the recognized text to the draft of the chat
 * it was spoken in. The status comes from the store of the dictation service, while a ref
 * remembers what this button itself has begun. That ref ties the asynchronous steps together:
 * start checks it after each wait, and unmounting clears it and ends whatever this button still
 * has running.
 */
import { Mic, Square } from 'lucide-react'
import { type ReactNode, useEffect, useRef } from 'react'
import { useStore } from 'zustand'
import { IconButton } from '@renderer/kit/controls/IconButton'
import { Spinner } from '@renderer/kit/controls/Spinner'
import type { Dictation, DictationStatus } from '@renderer/services/speech/dictation'
import { SPEECH_MODEL_CHANGED } from '@renderer/services/speech/speechSettings'
import { appendWithSpace } from '../message'
import type { ChatComposerProps } from '../composerTypes'

interface MicrophoneButtonProps extends Pick<ChatComposerProps, 'chatKey' | 'onDraftChange'> {
  dictation: Dictation
  onOpenSettings?: () => void
  /** What was said is on its way into the draft. */
  onStop: () => void
  onError: (message: string) => void
}

const IN_USE = 'The microphone is already in use.'

const NO_ACCESS_WINDOWS =
  "Couldn't access the microphone. Enable it in Settings > Privacy & security > Microphone — and turn on “Let desktop apps access your microphone” — then try again."
const NO_ACCESS_MAC =
  "Couldn't access the microphone. If prompted, allow access — or enable it in System Settings > Privacy & Security > Microphone, then try again."
const NO_ACCESS_LINUX =
  "Couldn't access the microphone. Check that it is connected and chosen as the input in the sound settings of your desktop, then try again."

/** On Linux the speech engine says what is missing. */
function wordNoAccess({ userAgent }: Navigator, message: string): string {
  // The first match wins: Windows, then Linux, and everything else gets the Mac wording. Only
  // Linux uses the message passed in, and an empty one is replaced by the general text.
  if (userAgent.includes('Windows')) return NO_ACCESS_WINDOWS
  return userAgent.includes('Linux') ? message || NO_ACCESS_LINUX : NO_ACCESS_MAC
}

interface Look {
  label: string
  title?: string
  icon: ReactNode
}

/**
 * "missing" is no status of the dictation itself. It stands for an idle dictation that is not
 * ready, and its button opens the settings.
 */
const LOOKS: Record<DictationStatus | 'missing', Look> = {
  missing: {
    label: 'Set up dictation',
    title: 'Set up dictation — download a model',
    icon: <Mic />,
  },
  idle: { label: 'Start dictation', icon: <Mic /> },
  recording: { label: 'Stop recording', icon: <Square /> },
  transcribing: { label: 'Transcribing…', icon: <Spinner /> },
}

/** Writes into the draft what somebody says, also when another chat is on screen before it is understood. */
export function MicrophoneButton({
  dictation,
  chatKey,
  onDraftChange,
  onOpenSettings,
  onStop,
  onError,
}: MicrophoneButtonProps) {
  const { status, isReady } = useStore(dictation.store)
  /** What this button has begun. */
  const own = useRef<'starting' | 'recording' | null>(null)

  // The draft is passed as a function, so the text joins what the draft holds on arrival and not
  // what it held at render. With "Hello " in the draft, the text " world " gives "Hello world".
  useEffect(
    () => dictation.attach((text) => onDraftChange(chatKey, (now) => appendWithSpace(now, text))),
    [dictation, chatKey, onDraftChange],
  )

  // Asks at once, whenever the window gets the focus again, and when the speech settings announce
  // another model, so the button does not keep an outdated ready state.
  useEffect(() => {
    const follow = () => void dictation.followModel()
    follow()
    window.addEventListener('focus', follow)
    window.addEventListener(SPEECH_MODEL_CHANGED, follow)
    return () => {
      window.removeEventListener('focus', follow)
      window.removeEventListener(SPEECH_MODEL_CHANGED, follow)
    }
  }, [dictation])

  // A microphone that records must never be left without its button. What was said until then is kept.
  useEffect(
    () => () => {
      // A running recording is stopped, which keeps its text, but one that is still starting is
      // cancelled. With null in the ref nothing is ended, so a recording that this button did not
      // begin goes on. Should ending fail, a cancel follows, whose own failure is dropped because
      // no button is left to show it.
      const end = own.current === 'recording' ? dictation.stop : dictation.cancel
      if (own.current) void end().catch(() => dictation.cancel().catch(() => undefined))
      own.current = null
    },
    [dictation],
  )

  async function giveUp(message: string) {
    onError(message)
    // The person already has the message that matters, so a failing cancel adds no second one.
    await dictation.cancel().catch(() => undefined)
  }

  async function start() {
    // The store may not show a recording yet while the start is under way, so the ref is what
    // holds off a second press.
    if (own.current === 'starting') return
    own.current = 'starting'
    // Unmounting sets the ref to null. Each wait below is followed by this check, since the button
    // may be gone by then.
    const isGone = () => own.current === null
    try {
      const canStart = await dictation.checkModel()
      if (isGone()) return
      if (!canStart) {
        own.current = null
        return onError('Select a dictation model in Settings before recording.')
      }
      // The chatKey is the one from the moment of the press, so the text reaches that chat even if
      // another is shown later.
      await dictation.start((text) => onDraftChange(chatKey, (now) => appendWithSpace(now, text)))
      // The cancel on unmounting came before this start had finished, so the recording that has
      // begun since needs another one.
      if (isGone()) await dictation.cancel()
      else own.current = 'recording'
    } catch (failure) {
      if (isGone()) return
      own.current = null
      // Somebody else's recording goes on.
      const message = failure instanceof Error ? failure.message : ''
      if (message.includes(IN_USE)) onError(IN_USE)
      else await giveUp(wordNoAccess(navigator, message))
    }
  }

  async function stop() {
    // Cleared before the wait, so that unmounting during transcription neither stops nor cancels
    // it and the text still arrives.
    own.current = null
    onStop()
    try {
      await dictation.stop()
    } catch (failure) {
      await giveUp(failure instanceof Error ? failure.message : 'Failed to stop recording.')
    }
  }

  function press() {
    if (status === 'recording') return stop()
    return isReady ? start() : onOpenSettings?.()
  }

  // When not ready and idle, the button says "Set up dictation". While recording it says "Stop
  // recording" even if the model is no longer ready, which matches press, where the recording
  // status is tested first.
  const { label, title = label, icon } = LOOKS[!isReady && status === 'idle' ? 'missing' : status]
  return (
    <IconButton
      variant="borderless"
      className={status === 'recording' ? 'microphone microphone--recording' : 'microphone'}
      aria-label={label}
      title={title}
      waiting={status === 'transcribing'}
      onClick={() => void press()}
    >
      {icon}
    </IconButton>
  )
}
