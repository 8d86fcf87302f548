import type { CalendarRepliesState } from './createCalendarReplies'
import type { CapturePhase } from './createCalendarSpeech'

/** What the button and the words around it depend on. */
export interface TalkState extends Pick<CalendarRepliesState, 'isShown' | 'unseen'> {
  phase: CapturePhase
  /** Somebody can speak to the calendar. */
  isSpeechReady: boolean
  /** Nobody can yet, but it can be set up. */
  canSetUpVoice: boolean
  isWorking: boolean
  /** A message was not confirmed. */
  isUnconfirmed: boolean
  /** Nothing can be sent now. */
  isDisabled: boolean
  error: string
}

/** What a press on the button does; nothing while it is busy. */
export type OrbMode = 'record' | 'stop' | 'busy' | 'progress' | 'panel'

export function orbMode({ phase, isWorking, isUnconfirmed, isSpeechReady }: TalkState): OrbMode {
  if (phase === 'recording') return 'stop'
  if (phase !== 'idle') return 'busy'
  if (isWorking) return 'progress'
  return isUnconfirmed || !isSpeechReady ? 'panel' : 'record'
}

const UNSEEN = { ready: ', reply ready', stopped: ', Calendar stopped' }

export function orbLabel(state: TalkState): string {
  const { isDisabled, isShown, isUnconfirmed, phase, unseen } = state
  const news = unseen ? UNSEEN[unseen] : ''
  switch (orbMode(state)) {
    case 'record':
      return isDisabled ? 'Calendar is getting ready' : `Record Calendar message${news}`
    case 'stop':
      return 'Finish recording and send'
    case 'busy':
      return phase === 'starting' ? 'Starting microphone' : 'Finishing transcription'
    case 'progress':
      return `${isShown ? 'Hide' : 'Show'} Calendar progress`
    case 'panel':
      if (isShown) return 'Hide Calendar conversation'
      return `Open Calendar conversation${isUnconfirmed ? ', last message not confirmed' : news}`
  }
}

/** For people who don't see the button. The open conversation speaks for itself. */
export function announcement(state: TalkState): string {
  const { error, isShown, isUnconfirmed, isWorking, phase, unseen } = state
  if (phase === 'recording') return 'Recording'
  if (phase === 'transcribing') return 'Transcribing'
  if (phase === 'starting' || isShown) return ''
  if (error) return error
  if (isWorking) return 'Message sent. Calendar is working.'
  if (isUnconfirmed) return 'Your last message may not have been sent.'
  if (unseen) return unseen === 'ready' ? 'Calendar reply ready.' : 'Calendar stopped.'
  return ''
}
