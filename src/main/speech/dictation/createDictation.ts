import { randomUUID } from 'node:crypto'
import type { DesktopHost } from '@loomwell/desktop-host'
import { latest } from '@shared/async/latest'
import type { Clock } from '@shared/time/clock'
import type { ConversationSpeech, ConversationTarget } from '../conversation'
import type { CaptureSlot, SpeechEngine } from '../engine'
import { createListeners } from '../listeners'
import { deliverText, withoutEchoes } from './deliverText'
import { parseHotkey, type Hotkey } from './hotkey'
import type { GlobalKeys } from './keys'
import type { Pill } from './pill'
import { explain, offerTranscript, reportFailure } from './dialogs'

/** The keys of a paste, and of a person who lets go of the hotkey late, start nothing. */
const SUPPRESS_KEYS_MS = 600
const DONE_VISIBLE_MS = 520

const UNAVAILABLE = 'Dictation is not available'

export interface DictationDeps {
  host: DesktopHost
  clock: Clock
  engine: Pick<SpeechEngine, 'sendRequest' | 'onSpeechEvent' | 'onEngineEnded'>
  slot: CaptureSlot
  conversation: ConversationSpeech
  keys: GlobalKeys
  pill: Pill
}

export interface Dictation {
  /** The program's first window stands: from now on dictation may take time of its own. */
  start(): () => void

  /** Takes whatever a page sends; parts that are missing get their usual values. */
  setHotkeyConfig(config: unknown): void
  isDictationEnabled(): boolean
  setDictationEnabled(isOn: boolean): void
  onDictationEnabledChanged(listener: (isOn: boolean) => void): () => void
  copyLastDictation(): void
  /** What a desktop lends in place of the chosen keys. */
  lentKeys(): Promise<readonly string[] | null>

  /** While a person dictates the microphone is taken, which is no sign of a meeting. */
  isDictationCapturing(): boolean
  onDictationSessionEnded(listener: () => void): () => void
}

/** From the moment the hotkey is down until the text has arrived. */
interface Session {
  /** Fires when it is over. */
  signal: AbortSignal
  phase: 'arming' | 'recording' | 'transcribing'
  /** The hotkey may change meanwhile. */
  hotkey: Hotkey
  captureId: string
  /** The page that shows the words itself, if one listens. */
  page: ConversationTarget | null
  /** Whether the microphone came on. */
  capture: Promise<boolean>
  isCapturing: boolean
  /** Why it did not. Nobody needs to know after a press that was too short. */
  problem: string | null
  cancelArming(): void
}

/** Writes down what a person says while they hold a key, in whatever program they are. */
export function createDictation(deps: DictationDeps): Dictation {
  const { host, clock, engine, slot, conversation, keys, pill } = deps
  const switched = createListeners<[isOn: boolean]>('dictation')
  const sessionsEnded = createListeners<[]>('dictation')
  const attempts = latest()
  const pressed = new Set<string>()
  let hotkey = parseHotkey(null)
  let isEnabled = false
  let isStarted = false
  /** Unknown until dictation is switched on for the first time and the desktop has answered. */
  let canWatchKeys: boolean | null = null
  let desktopAsked = Promise.resolve()
  let session: Session | null = null
  /** The hotkey went down and has started nothing yet. */
  let isCalling = false
  let isDelivering = false
  let isDeaf = false
  let lastTranscript = ''
  let cancelFarewell = () => {}

  const isListening = () => isEnabled && canWatchKeys === true && hotkey.chord.length > 0
  const isHeld = ({ chord }: Hotkey) => chord.every((token) => pressed.has(token))

  /** The pill takes memory, so it is made when dictation is first switched on. */
  function askDesktop() {
    if (!isStarted || !isEnabled || canWatchKeys !== null) return
    pill.open()
    desktopAsked = pill.isSupported().then((hasDisplay) => {
      // On Linux both need a display of the same kind.
      canWatchKeys = host.platform !== 'linux' || hasDisplay
      if (canWatchKeys) return followKeys()
      console.warn('[dictation] this desktop lets no program see its keys')
      if (isEnabled) setDictationEnabled(true)
    })
  }

  // The hotkey

  function followKeys() {
    if (isListening()) {
      keys.start(hotkey.chord)
      // An engine that has to start first would miss the first word.
      engine.sendRequest('get-state').catch(() => undefined)
    } else {
      keys.stop()
      forgetKeys()
    }
  }

  /** Nobody would see the keys go up, and the microphone would stay on. */
  function forgetKeys() {
    pressed.clear()
    isCalling = false
    if (session) release(session)
  }

  function keyDown(token: string) {
    if (pressed.has(token)) return
    pressed.add(token)
    if (!isHeld(hotkey)) return
    isCalling = true
    answerCall()
  }

  function keyUp(token: string) {
    pressed.delete(token)
    if (hotkey.chord.includes(token)) isCalling = false
    if (session?.hotkey.chord.includes(token)) release(session)
  }

  /** Also when the last text has only now arrived: whoever speaks on keeps holding the keys. */
  function answerCall() {
    if (!isCalling || session || isDelivering || isDeaf) return
    isCalling = false
    const page = conversation.focusedConversationTarget()
    if (!page) return arm(null)
    host.windows
      .hasKeyboard()
      .then((isInFront) => {
        // Whoever has let go of the keys meanwhile wants nothing any more.
        if (isHeld(hotkey) && !session) arm(isInFront ? page : null)
      })
      .catch((error) => console.error('[dictation] a session failed', error))
  }

  // A session

  /** Without a page, the text goes to the program in front. */
  function arm(page: ConversationTarget | null) {
    const started: Session = {
      signal: attempts(),
      phase: 'arming',
      hotkey,
      captureId: `dictation:${randomUUID()}`,
      page,
      capture: Promise.resolve(false),
      isCapturing: false,
      problem: null,
      cancelArming: clock.after(hotkey.minHoldMs, () => {
        started.phase = 'recording'
        if (started.problem) giveUp(started.problem)
        else if (!page) pill.setState('held')
      }),
    }
    session = started
    cancelFarewell()
    if (!page) pill.show()
    // It listens before the press has proved long enough, so that the first word is not lost.
    started.capture = startCapture(started)
  }

  async function startCapture(started: Session): Promise<boolean> {
    const { captureId, page, signal } = started
    try {
      await (page
        ? conversation.startConversationSpeech(page, captureId)
        : slot.startCapture(captureId))
    } catch (error) {
      console.error('[dictation] start-recording failed', error)
      if (signal.aborted) return false
      const message =
        (error instanceof Error && error.message) ||
        'Microphone unavailable. Check permissions or try again.'
      if (page) {
        conversation.emitConversationSpeech(page, { type: 'start-error', message })
        abort()
      } else if (started.phase === 'arming') started.problem = message
      else giveUp(message)
      return false
    }
    if (!signal.aborted) {
      started.isCapturing = true
      setMetering(true)
    }
    return true
  }

  function giveUp(problem: string) {
    abort()
    explain(host, 'Dictation could not start', problem)
  }

  function setMetering(enabled: boolean) {
    engine.sendRequest('set-audio-metering', { enabled }).catch((error) => {
      if (enabled) console.warn('[dictation] enable metering failed', error)
    })
  }

  function release(released: Session) {
    if (released.phase === 'arming') {
      cancelCapture(released)
      endSession()
    } else if (released.phase === 'recording') {
      released.phase = 'transcribing'
      transcribe(released).catch((error) => console.error('[dictation] a session failed', error))
    }
  }

  async function transcribe({ captureId, page, capture, signal }: Session) {
    const releasedAt = clock.monotonic()
    if (!page) pill.setState('transcribing')
    if (!(await capture) || signal.aborted) return
    setMetering(false)
    let text: string
    try {
      const finished = page
        ? conversation.stopConversationSpeech(page, true)
        : slot.finishCapture(captureId)
      text = (await finished).text
    } catch (error) {
      console.error('[dictation] stop-recording failed', error)
      if (signal.aborted) return
      abort()
      return reportFailure(host.dialogs, error)
    }
    if (signal.aborted) return
    // The page has its text already.
    if (page) return endSession()

    const resultAt = clock.monotonic()
    if (text.trim()) await deliver(text, signal)
    else finish()
    const now = clock.monotonic()
    console.info('[speech-timing]', {
      releaseToResultMs: Math.round(resultAt - releasedAt),
      deliverySettlementMs: Math.round(now - resultAt),
      releaseToDeliverySettlementMs: Math.round(now - releasedAt),
    })
  }

  async function deliver(text: string, signal: AbortSignal) {
    lastTranscript = text
    isDelivering = true
    try {
      // The next sentence begins right behind it.
      await deliverText(`${withoutEchoes(text).trimEnd()} `, deps, signal)
      if (!signal.aborted) finish()
    } catch (error) {
      if (signal.aborted) return
      console.warn('[dictation] the text could not be delivered', error)
      pill.hide()
      endSession()
      void offerTranscript(host, text)
    } finally {
      isDelivering = false
      isDeaf = true
      clock.after(SUPPRESS_KEYS_MS, () => {
        isDeaf = false
        answerCall()
      })
    }
  }

  function finish() {
    pill.setState('done')
    cancelFarewell = clock.after(DONE_VISIBLE_MS, pill.hide)
    endSession()
    answerCall()
  }

  function abort() {
    if (!session) return
    cancelCapture(session)
    endSession()
  }

  function cancelCapture({ page, captureId }: Session) {
    if (page) return conversation.cancelConversationSpeech(page, captureId)
    // The sign stays for as long as the microphone is on, unless the next session needs it.
    void slot.cancelCapture(captureId).then(() => {
      if (!session || session.page) pill.hide()
    })
  }

  function endSession() {
    if (!session) return
    session.cancelArming()
    session = null
    attempts.abort()
    keys.cancelTextInsertion()
    sessionsEnded.tell()
  }

  // What others do meanwhile

  keys.onKey((kind, token) => {
    if (!isListening() || token === null) return
    if (kind === 'keydown') keyDown(token)
    else keyUp(token)
  })
  keys.onLost(
    (isFinal, reason = 'The keyboard can no longer be watched. Dictation is off now.') => {
      forgetKeys()
      if (!isFinal) return
      explain(host, UNAVAILABLE, reason)
      setDictationEnabled(false)
    },
  )
  engine.onSpeechEvent((event) => {
    if (!session) return
    if (event.event === 'audio-level') {
      if (!session.page) pill.setLevel(Number(event.rms) || 0)
    } else if (event.event === 'recording-state' && event.status === 'idle') {
      // Until its own capture runs, this is the end of the one before.
      if (session.isCapturing && session.phase !== 'transcribing') abort()
    }
  })
  engine.onEngineEnded(() => {
    // While the text is awaited, the request for it fails and says so.
    if (!session?.isCapturing || session.phase === 'transcribing') return
    const wasSpeaking = session.phase === 'recording'
    abort()
    if (wasSpeaking) void reportFailure(host.dialogs, null)
  })
  conversation.onConversationSpeechInvalidated(() => {
    if (session?.page) abort()
  })

  function setDictationEnabled(isOn: boolean) {
    const wasEnabled = isEnabled
    isEnabled = isOn && canWatchKeys !== false
    if (!isEnabled) abort()
    askDesktop()
    followKeys()
    if (isOn && !isEnabled) {
      explain(host, UNAVAILABLE, 'This desktop lets no program see which keys you hold.')
    }
    // A switch that was turned on in vain has to go back.
    if (isEnabled !== wasEnabled || isOn !== isEnabled) switched.tell(isEnabled)
  }

  return {
    start() {
      isStarted = true
      askDesktop()
      return () => {
        // Nobody switched it off: the person finds it on again with the next start.
        isEnabled = false
        abort()
        cancelFarewell()
        keys.dispose()
        pill.close()
        lastTranscript = ''
      }
    },

    isDictationEnabled: () => isEnabled,
    setDictationEnabled,
    onDictationEnabledChanged: switched.add,
    isDictationCapturing: () => session !== null,
    onDictationSessionEnded: sessionsEnded.add,
    async lentKeys() {
      await desktopAsked
      return keys.lentKeys()
    },
    copyLastDictation() {
      if (lastTranscript) void host.clipboard.writeText(lastTranscript)
    },
    setHotkeyConfig(config) {
      hotkey = parseHotkey(config)
      followKeys()
    },
  }
}
