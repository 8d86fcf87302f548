import type { HostPower } from '@loomwell/desktop-host'
import { withTimeLimit } from '@shared/async/timeLimit'
import type {
  ActiveRecordingState,
  MeetingOverlayState,
  RecordingMetadata,
  RecordingStateEvent,
} from '@shared/bridge'
import type { SpeechEvents } from '@shared/speechProtocol'
import type { Clock } from '@shared/time/clock'
import { SpeechEngineError, type RecordingDiagnostics, type SpeechEngine } from '../../speech'
import type { MeetingBar } from '../meetingBar'
import { createMicrophoneWatch } from '../microphoneWatch'
import type { RecordingFolders } from '../recordings/folders'
import type { TranscriptionJobs } from '../recordings/jobs'
import { createRecordingId, toIsoWithOffset } from '../recordings/recordingId'
import { defaultTitle } from '../recordings/title'
import { messageOf, messageOfStranded, wordFailure } from '../recordings/words'
import type { SettingsFile } from '../settings/settingsFile'
import type { Summaries } from '../summaries'
import { createDeferred } from './deferred'
import { hasSpeechModel, offerModelInstallation, type ModelCheckDeps } from './installModel'
import { createMeetingPrompt } from './meetingPrompt'

const STOP_TIMEOUT_MS = 45_000
const CAPTURE_TIMEOUT_MS = 10_000
/** An engine that has not started by then hangs. It is ended, so that the person can stop. */
const START_PATIENCE_MS = 10_000

export interface RecorderDeps extends ModelCheckDeps {
  engine: SpeechEngine
  diagnostics: Pick<RecordingDiagnostics, 'lifecycle'>
  bar: MeetingBar
  folders: RecordingFolders
  jobs: TranscriptionJobs
  settings: SettingsFile
  summaries: Pick<Summaries, 'transcriptReady'>
  power: HostPower
  clock: Clock
  isDictating(): boolean
  pushState(event: RecordingStateEvent): void
  onChanged(): void
  /** Reports a failed recording to the person, whatever program they use. */
  report(recordingId: string, title: string, message: string): void
}

/** Records one meeting at a time. */
export interface Recorder {
  /** Resolves when it records or has failed. With `fromPrompt` the recording may end with its meeting. */
  start(fromPrompt: boolean): Promise<void>
  /** Resolves when the recording is written. */
  stop(): Promise<void>
  dismissPrompt(): void
  retryMicrophone(id: string): Promise<void>
  active(): ActiveRecordingState | null
  isLive(id: string): boolean
  finishing(): Promise<void> | null
  isAsking(): boolean

  ignoreDictation(): void
  suspend(): void
  resume(): void
  dispose(): void
}

interface Live {
  id: string
  startedAt: Date
  phase: 'starting' | 'recording' | 'finalizing'
  /** Never rejects. */
  started: Promise<void>
  /** An event that arrived before the engine's answer to the stop. */
  outcome: SpeechEvents['meeting-recording-state'] | null
  letSleep(): void
}

const HIDDEN: MeetingOverlayState = { mode: 'hidden' }

export function createRecorder(deps: RecorderDeps): Recorder {
  const { engine, bar, folders, clock, diagnostics, pushState, onChanged } = deps
  let live: Live | null = null
  /** From the request to record until the recording exists. */
  let isPreparing = false
  let finishing: Promise<void> | null = null

  const isFree = () => live === null && !isPreparing
  const prompt = createMeetingPrompt({ ...deps, isFree })
  const deferred = createDeferred({
    ...deps,
    isBarFree: () => isFree() && !prompt.isAsking(),
  })
  const microphone = createMicrophoneWatch({
    clock,
    onStatusChanged: showRecording,
    onStalled: () => diagnostics.lifecycle('mic-not-responding'),
    reconnect: (recordingId) =>
      engine.sendRequest('retry-meeting-microphone', { recordingId }, CAPTURE_TIMEOUT_MS),
  })

  function showRecording() {
    if (!live || live.phase === 'finalizing') return
    const { id, startedAt } = live
    bar.show({
      mode: 'recording',
      recordingId: id,
      startedAtMs: startedAt.getTime(),
      micStatus: microphone.status(id),
    })
  }

  const firstRecord = (id: string, startedAt: Date): RecordingMetadata => ({
    id,
    title: defaultTitle(startedAt),
    startedAt: toIsoWithOffset(startedAt),
    keepAudio: deps.settings.get().keepAudio,
    status: 'recording',
  })
  function signedInPerson() {
    const { summaryBackendInstanceId: instanceId, summaryBackendUserId: userId } =
      deps.settings.get()
    return instanceId && userId ? { instanceId, userId } : undefined
  }
  const endingNow = (startedAt: Date) => ({
    endedAt: toIsoWithOffset(new Date(clock.now())),
    durationMs: clock.now() - startedAt.getTime(),
  })

  // Start

  async function start(fromPrompt: boolean) {
    if (!isFree()) return
    if (deps.isDictating()) {
      throw new Error(
        "Can't start a meeting recording while dictation is active — release the dictation hotkey and try again.",
      )
    }
    isPreparing = true
    try {
      if (!(await hasSpeechModel(deps))) {
        if (prompt.settle()) bar.show(HIDDEN)
        return await offerModelInstallation(deps)
      }
      await engine
        .refreshStaleTranscription(() => deps.jobs.isAnyRunning() || deps.isDictating())
        .catch((error) => console.warn('[meetingRecorder] the engine was not renewed', error))
      live = await begin(fromPrompt)
    } finally {
      isPreparing = false
    }
    await live.started
  }

  async function begin(fromPrompt: boolean): Promise<Live> {
    const startedAt = new Date(clock.now())
    const id = createRecordingId(startedAt)
    const recording = firstRecord(id, startedAt)
    try {
      folders.write({ ...recording, startedBy: signedInPerson() })
    } catch (error) {
      await folders.remove(id).catch(() => undefined)
      const message = `The meeting cannot be recorded. ${messageOf(error)}`
      // The meeting bar has no room for it.
      if (fromPrompt) deps.report(id, 'No recording', message)
      throw new Error(message, { cause: error })
    }
    const begun: Live = {
      id,
      startedAt,
      phase: 'starting',
      started: Promise.resolve(),
      outcome: null,
      letSleep: deps.power.keepAwake('Recording a meeting'),
    }
    live = begun
    const endsWithMeeting = prompt.settle() && fromPrompt
    prompt.ignoreOwnNoise()
    if (endsWithMeeting) prompt.followMeeting(() => void stop().catch(logStop))
    deferred.releaseBar()
    microphone.begin(id)
    // Before the microphone comes on, the screen says so.
    showRecording()
    pushState({ recordingId: id, status: 'recording' })
    onChanged()
    begun.started = capture(begun, recording.keepAudio)
    return begun
  }

  async function capture(begun: Live, keepAudio: boolean) {
    const { id } = begun
    try {
      const request = { recordingId: id, dir: folders.pathOf(id), keepAudio }
      await engine.sendRequest('start-meeting-recording', request)
    } catch (error) {
      if (live === begun) await failStart(begun, error)
      return
    }
    if (live !== begun) return
    begun.phase = 'recording'
    microphone.confirm(id)
  }

  async function failStart(begun: Live, error: unknown) {
    const { id, startedAt } = begun
    console.error('[meetingRecorder] the recording did not start', error)
    const kind = error instanceof SpeechEngineError ? error.kind : ''
    const isForbidden = kind === 'system-audio-permission'
    const isSilent = kind === 'microphone-start-timeout'
    const audio = folders.audioOf(id)
    const message = wordFailure(error, audio)
    release(begun)
    if (isForbidden) {
      bar.show({ mode: 'permission-needed', kind: 'system-audio' })
      await folders.remove(id)
    } else {
      bar.show(isSilent ? { mode: 'mic-start-failed' } : HIDDEN)
      folders.update(id, { status: 'error', message, audio }, firstRecord(id, startedAt))
      if (!isSilent) deps.report(id, 'The meeting is not recorded', message)
    }
    pushState({ recordingId: id, status: 'error', message, ...(isForbidden && { kind }) })
    onChanged()
    if (!isSilent) {
      engine.sendRequest('cancel-meeting-recording', { recordingId: id }).catch(() => undefined)
    }
  }

  // End

  function release(ended: Live) {
    if (live !== ended) return
    live = null
    ended.letSleep()
    prompt.settle()
    microphone.clear()
  }

  async function stop() {
    const stopped = live
    if (!stopped) return
    if (stopped.phase === 'starting') {
      await withTimeLimit(clock, START_PATIENCE_MS, () => stopped.started).catch(async () => {
        await engine.recycleTranscription()
        await stopped.started
      })
    }
    if (live !== stopped || stopped.phase !== 'recording') return
    stopped.phase = 'finalizing'
    finishing = finish(stopped).finally(() => {
      finishing = null
    })
    await finishing
  }

  async function finish(stopped: Live) {
    const { id, startedAt } = stopped
    const ending = { ...endingNow(startedAt), micAudio: microphone.finish(id) }
    prompt.settle()
    prompt.ignoreOwnNoise()
    pushState({ recordingId: id, status: 'finalizing' })
    bar.show({ mode: 'processing' })
    let outcome = HIDDEN
    try {
      const request = { recordingId: id }
      const answer = await engine.sendRequest('stop-meeting-recording', request, STOP_TIMEOUT_MS)
      const { transcriptEmpty, pendingTranscription } = answer
      const status = pendingTranscription ? 'transcribing' : 'ready'
      const audio = folders.audioOf(id)
      const changes = { ...ending, transcriptEmpty, audio, status } as const
      folders.update(id, changes, firstRecord(id, startedAt))
      if (pendingTranscription) {
        deferred.begin(id)
        outcome = { mode: 'processing' }
        pushState({ recordingId: id, status: 'transcribing' })
      } else {
        deps.summaries.transcriptReady(id)
        outcome = { mode: 'ready', recordingId: id }
        pushState({ recordingId: id, status: 'idle' })
      }
    } catch (error) {
      console.error('[meetingRecorder] the recording did not end well', error)
      const audio = await folders.audioSoon(id)
      const message = stopped.outcome?.message ?? wordFailure(error, audio)
      folders.update(id, { ...ending, audio, status: 'error', message })
      pushState({ recordingId: id, status: 'error', message })
      deps.report(id, 'The recording needs your attention', message)
    } finally {
      release(stopped)
      bar.show(outcome)
      // The engine may have finished the transcript before its answer was handled.
      if (stopped.outcome) deferred.settle(stopped.outcome)
      onChanged()
    }
  }

  /** The capture has ended, although nobody has stopped it. */
  function interrupt(ended: Live, reason?: string) {
    const { id, startedAt } = ended
    const micAudio = microphone.finish(id)
    const audio = folders.audioOf(id)
    const message = reason ?? messageOfStranded(audio)
    release(ended)
    bar.show(HIDDEN)
    try {
      const changes = {
        ...endingNow(startedAt),
        micAudio,
        audio,
        message,
        status: 'error',
      } as const
      folders.update(id, changes, firstRecord(id, startedAt))
    } finally {
      pushState({ recordingId: id, status: 'error', message })
      deps.report(id, 'The recording was interrupted', message)
      onChanged()
    }
  }

  function hearState(event: SpeechEvents['meeting-recording-state']) {
    const { recordingId: id, status, message, systemAudio } = event
    if (live?.id !== id) return deferred.settle(event)
    if (systemAudio) folders.update(id, { systemAudio })
    if (status === 'transcribing') return
    if (live.phase === 'finalizing') live.outcome = event
    else if (status === 'error') interrupt(live, message)
  }

  engine.onSpeechEvent((event) => {
    if (event.event === 'meeting-signal') prompt.hear(event)
    else if (event.event === 'meeting-recording-state') hearState(event)
    else if (event.event === 'audio-level' && live && live.phase !== 'finalizing') {
      bar.setLevel(Math.max(Number(event.rms) || 0, Number(event.systemRms) || 0))
      microphone.noteCallbacks(live.id, event.micCallbacks)
      prompt.hearOthers(Number(event.systemRms) || 0)
    }
  })
  engine.onEngineEnded(() => {
    // A start or stop in progress fails by itself.
    if (live?.phase === 'recording') interrupt(live)
  })

  return {
    start,
    stop,
    dismissPrompt() {
      if (live) return
      prompt.settle()
      bar.show(HIDDEN)
    },
    retryMicrophone: microphone.retry,
    active() {
      if (!live) return null
      const status = live.phase === 'finalizing' ? 'finalizing' : 'recording'
      return { recordingId: live.id, status }
    },
    isLive: (id) => live?.id === id,
    finishing: () => finishing,
    isAsking: prompt.isAsking,

    ignoreDictation: prompt.ignoreDictation,
    suspend: () => diagnostics.lifecycle('suspend'),
    resume() {
      diagnostics.lifecycle('resume')
      if (!live || live.phase === 'finalizing') return engine.markTranscriptionStale()
      engine
        .sendRequest('rearm-meeting-capture', { recordingId: live.id }, CAPTURE_TIMEOUT_MS)
        .catch((error) => console.error('[meetingRecorder] the sound did not come back', error))
    },
    dispose() {
      prompt.settle()
      microphone.clear()
    },
  }
}

const logStop = (error: unknown) =>
  console.error('[meetingRecorder] the recording could not be written:', messageOf(error))
