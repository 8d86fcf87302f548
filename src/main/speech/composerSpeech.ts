import type { HostWindow } from '@loomwell/desktop-host'
import type { CaptureSlot, SpeechEngine } from './engine'

const COMPOSER = 'composer'

/** The microphone button of a composer. Only the window that pressed it hears of it, and its end ends it. */
export interface ComposerSpeech {
  startRecording(window: HostWindow): Promise<void>
  /** The text also arrives as an event. */
  stopRecording(window: HostWindow): Promise<{ text: string }>
  cancel(window: HostWindow): Promise<void>
}

interface Recording {
  window: HostWindow
  unfollow: (() => void)[]
}

export function createComposerSpeech(
  engine: Pick<SpeechEngine, 'onSpeechEvent' | 'onEngineEnded'>,
  slot: CaptureSlot,
): ComposerSpeech {
  let current: Recording | null = null

  function release(recording: Recording | null) {
    for (const stop of recording?.unfollow ?? []) stop()
    if (current === recording) current = null
  }

  async function cancel(window: HostWindow) {
    if (current?.window !== window) return
    window.send('speech:recording-state', { status: 'idle' })
    release(current)
    await slot.cancelCapture(COMPOSER)
  }

  engine.onSpeechEvent((event) => {
    if (event.event === 'recording-state' || event.event === 'text') {
      current?.window.send(`speech:${event.event}`, event)
    }
  })
  engine.onEngineEnded(() => {
    current?.window.send('speech:recording-state', { status: 'idle' })
    release(current)
  })

  return {
    async startRecording(window) {
      if (current) throw new Error('The microphone is already in use.')
      const end = () => void cancel(window)
      const recording = { window, unfollow: [window.onClosed(end), window.onLoadStarted(end)] }
      current = recording
      try {
        await slot.startCapture(COMPOSER)
      } catch (error) {
        release(recording)
        throw error
      }
    },

    async stopRecording(window) {
      const recording = current
      if (recording?.window !== window) throw new Error('This recording is no longer active.')
      try {
        return await slot.finishCapture(COMPOSER, false)
      } finally {
        release(recording)
      }
    },

    cancel,
  }
}
