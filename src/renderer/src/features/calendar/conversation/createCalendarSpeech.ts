import type { LoomwellBridge } from '@shared/bridge'
import { uniqueId } from '@shared/ids/uniqueId'
import { safeInteger } from '@shared/json/checks'
import { isRecord, type JsonRecord, textOf } from '@shared/json/records'
import { createStore } from 'zustand/vanilla'
import type { ReadableStore } from '@renderer/kit/lib/readableStore'

export type CapturePhase = 'idle' | 'starting' | 'recording' | 'transcribing'

interface CalendarSpeechState {
  readonly phase: CapturePhase
  /** The words so far. */
  readonly text: string
  /** How loud it is, from 0 to 1. */
  readonly level: number
  readonly error: string
}

export interface CalendarSpeech {
  readonly store: ReadableStore<CalendarSpeechState>
  /** Listens while the window has the focus. What is being said when it loses that is dropped. */
  start(): () => void
  /** Begins to record, or ends it and hands on what was said. */
  toggle(): Promise<void>
}

type SpeechBridge = Pick<
  LoomwellBridge['speech'],
  'registerConversation' | 'conversationAction' | 'onEvent'
>

const SILENT = { phase: 'idle', text: '', level: 0 } as const
const NO_MICROPHONE = 'Microphone unavailable. Check permissions or try again.'
const isRevision = safeInteger()

/** What people say to the calendar, by its button or by the keys that dictate everywhere else. */
export function createCalendarSpeech(
  /** Absent on the web, where nobody can speak to it. */
  speech: SpeechBridge | undefined,
  onText: (text: string) => void,
): CalendarSpeech {
  const store = createStore<CalendarSpeechState>()(() => ({ ...SILENT, error: '' }))
  /** Names this window's registration; null while it has none. */
  let generation: string | null = null
  let captureId: string | null = null
  let lastRevision = -1

  function register(next: string | null) {
    generation = next
    captureId = null
    store.setState({ ...SILENT, error: '' })
    // Without a registration nothing is ever recorded.
    void speech?.registerConversation(next).catch(() => undefined)
  }

  function finish(text: string) {
    captureId = null
    store.setState(SILENT)
    if (text.trim()) onText(text)
  }

  function fail(error: string) {
    captureId = null
    store.setState({ ...SILENT, error })
  }

  function hear(event: unknown) {
    if (!isRecord(event) || generation === null || event.generation !== generation) return
    const sessionId = textOf(event.sessionId)
    if (event.type === 'recording' && sessionId) {
      captureId = sessionId
      lastRevision = -1
      store.setState({ ...SILENT, phase: 'recording', error: '' })
    } else if (event.type === 'cancelled') {
      captureId = null
      store.setState(SILENT)
    } else if (event.type === 'start-error') {
      fail(textOf(event.message) || NO_MICROPHONE)
    } else if (sessionId && sessionId === captureId) {
      hearCapture(event)
    }
  }

  function hearCapture({ type, text, revision, message, rms }: JsonRecord) {
    const words = textOf(text)
    if (type === 'partial' && words !== undefined && isRevision(revision)) {
      if (revision <= lastRevision || store.getState().phase !== 'recording') return
      lastRevision = revision
      store.setState({ text: words })
    } else if (type === 'level' && typeof rms === 'number') {
      store.setState({ level: Math.min(1, Math.max(0, rms)) })
    } else if (type === 'preview-error') {
      store.setState({ error: textOf(message) ?? '' })
    } else if (type === 'transcribing') {
      store.setState({ phase: 'transcribing' })
    } else if (type === 'final' && words !== undefined) {
      finish(words)
    }
  }

  /** Whether what was begun then is still what people wait for. */
  function moment() {
    const [ownGeneration, ownCapture] = [generation, captureId]
    return () => generation === ownGeneration && captureId === ownCapture
  }

  return {
    store,
    start() {
      if (!speech) return () => {}
      const enter = () => document.hasFocus() && register(uniqueId())
      const leave = () => register(null)
      const unfollow = speech.onEvent('conversation', hear)
      window.addEventListener('focus', enter)
      window.addEventListener('blur', leave)
      enter()
      return () => {
        window.removeEventListener('focus', enter)
        window.removeEventListener('blur', leave)
        unfollow()
        leave()
      }
    },
    async toggle() {
      const { phase } = store.getState()
      if (!speech || generation === null || phase === 'starting' || phase === 'transcribing') return
      const isEnding = phase === 'recording' && captureId !== null
      const id = captureId ?? uniqueId()
      if (!isEnding) captureId = id
      const isCurrent = moment()
      store.setState(
        isEnding ? { phase: 'transcribing' } : { ...SILENT, phase: 'starting', error: '' },
      )
      try {
        const answer: unknown = await speech.conversationAction(isEnding ? 'stop' : 'start', id)
        if (isEnding && isCurrent()) finish((isRecord(answer) && textOf(answer.text)) || '')
      } catch {
        if (isCurrent()) fail(NO_MICROPHONE)
      }
    },
  }
}
