/*
 * Handles the requests about meeting recordings and keeps track of what is running: at most one
 * live meeting, plus imports and readings by recording id. A meeting is live from its start
 * request until it is stopped, cancelled or fails. If its text is not ready soon after a stop, the
 * rest is followed as a reading and its end is told by an event. A cancel looks in all three
 * places.
 */
import type { Clock } from '@shared/time/clock'
import type { AudioSource } from '../audio'
import { createLevelMeter } from '../audio/levelMeter'
import type { CreateDetector } from '../audio/voiceDetector'
import type { Emit, RequestHandlers } from '../protocol/serve'
import { messageOf, SpeechError } from '../protocol/speechError'
import type { Utterance } from '../recogniser'
import { importAudio } from './importAudio'
import { startMeeting, type Meeting } from './meeting'
import { createReadingQueue } from './readingQueue'
import { retranscribe } from './retranscribe'

type RecordingRequest =
  | 'start-meeting-recording'
  | 'stop-meeting-recording'
  | 'cancel-meeting-recording'
  | 'rearm-meeting-capture'
  | 'retry-meeting-microphone'
  | 'import-meeting-recording'
  | 'retranscribe-meeting-recording'

export interface Recordings {
  handlers: Pick<RequestHandlers, RecordingRequest>
  liveId(): string | null
  /** Saves what is being recorded. */
  close(): Promise<void>
}

export interface RecordingsDeps {
  audio: AudioSource
  clock: Clock
  emit: Emit
  microphone(): string | null
  begin(): Utterance
  preload(): Promise<void>
  createDetector: CreateDetector
}

export function createRecordings(deps: RecordingsDeps): Recordings {
  const { clock, emit, createDetector } = deps
  const transcription = { begin: deps.begin, queue: createReadingQueue() }
  const imports = new Map<string, AbortController>()
  /** Recordings whose sound is complete and still transcribed. */
  const readings = new Map<string, AbortController>()
  // Holds the promise, not the finished meeting, so a second start is refused and a stop can
  // already wait while the first is still starting.
  let live: { id: string; meeting: Promise<Meeting> } | null = null

  function meetingOf(recordingId: string): Promise<Meeting> {
    if (live?.id === recordingId) return live.meeting
    throw new SpeechError('This meeting is not being recorded.', 'not-recording')
  }

  /** Runs work that ends early when its recording is not wanted any more. */
  async function cancellable<T>(
    running: Map<string, AbortController>,
    recordingId: string,
    run: (signal: AbortSignal) => Promise<T>,
  ): Promise<T> {
    const end = new AbortController()
    running.set(recordingId, end)
    try {
      const result = await run(end.signal)
      // Work that finishes in spite of an abort still counts as cancelled: the abort's reason is
      // thrown and the result dropped.
      end.signal.throwIfAborted()
      return result
    } finally {
      running.delete(recordingId)
    }
  }

  /** Tells how the reading ended that the answer did not wait for. */
  async function follow(recordingId: string, pending: Promise<unknown>) {
    // The request was answered long before, so both outcomes become events here and callers need
    // not wait for or catch anything.
    try {
      await pending
      emit('meeting-recording-state', { recordingId, status: 'idle' })
    } catch (error) {
      emit('meeting-recording-state', {
        recordingId,
        status: 'error',
        message: messageOf(error),
      })
    }
  }

  const handlers: Recordings['handlers'] = {
    async 'start-meeting-recording'({ recordingId, dir, keepAudio }) {
      if (live) throw new SpeechError('A meeting is already being recorded.', 'busy')
      const meter = createLevelMeter(clock, (level) => emit('audio-level', level))
      const onFailed = (error: unknown) => {
        // Frees the place for a new meeting, but only if this one still holds it; it may have been
        // stopped while its files were closing.
        if (live?.id === recordingId) live = null
        void follow(recordingId, Promise.reject(error))
      }
      // Not awaited here, so `live` is set before anything else can run and two quick starts
      // cannot both pass the check above.
      const meeting = startMeeting({ dir, keepAudio }, { ...deps, meter, transcription, onFailed })
      const own = { id: recordingId, meeting }
      live = own
      // Without a model the sound is recorded all the same.
      deps.preload().catch(() => undefined)
      try {
        await meeting
      } catch (error) {
        // Compares the object, not the id: while this start was failing, a cancel and a new start
        // may have put another meeting here, perhaps under the same id.
        if (live === own) live = null
        throw error
      }
      return null
    },

    async 'stop-meeting-recording'({ recordingId }) {
      const meeting = await meetingOf(recordingId)
      // Cleared before the stop is awaited, so a new meeting can start while this one winds down.
      live = null
      const { result, pending } = await meeting.stop()
      const systemAudio = meeting.systemAudio()
      emit('meeting-recording-state', { recordingId, status: 'transcribing', systemAudio })
      // Text that came within the meeting's patience is returned at once. Otherwise the answer
      // says that it is pending, and `transcriptEmpty: false` is only provisional.
      if (result) return { ...result, pendingTranscription: false }
      const read = (signal: AbortSignal) => {
        // Aborting a signal does not by itself reach the meeting, so the listener passes it on to
        // the transcription.
        signal.addEventListener('abort', () => void meeting.cancel())
        return pending
      }
      // Waits one turn of the event loop, so the answer to this request is written before an event
      // that says how the reading ended.
      setImmediate(() => void follow(recordingId, cancellable(readings, recordingId, read)))
      return { transcriptEmpty: false, pendingTranscription: true }
    },

    async 'cancel-meeting-recording'({ recordingId }) {
      const running = imports.get(recordingId) ?? readings.get(recordingId)
      // The reason given here is what `cancellable` throws, so the waiting request or the final
      // event carries the kind or message of a cancellation, not of a fault.
      running?.abort(new SpeechError('The transcription was cancelled.', 'cancelled'))
      if (live?.id !== recordingId) return null
      const { meeting } = live
      live = null
      // A meeting that is still starting is cancelled once it is up. If the start fails instead,
      // its own request reports that, so the error is ignored here.
      await meeting.then(({ cancel }) => cancel()).catch(() => undefined)
      return null
    },

    async 'rearm-meeting-capture'({ recordingId }) {
      await (await meetingOf(recordingId)).restartAll()
      return null
    },

    async 'retry-meeting-microphone'({ recordingId }) {
      console.error('[speech] meeting mic capture rebuild requested')
      await (await meetingOf(recordingId)).restartMicrophone()
      return null
    },

    'import-meeting-recording': ({ recordingId, dir, sourcePath }) =>
      cancellable(imports, recordingId, (signal) =>
        importAudio(dir, sourcePath, {
          createDetector,
          transcription,
          signal,
          onPrepared: (durationMs) =>
            emit('meeting-audio-import-prepared', { recordingId, durationMs }),
        }),
      ),

    'retranscribe-meeting-recording': ({ recordingId, dir }) =>
      cancellable(readings, recordingId, (signal) =>
        retranscribe(dir, { createDetector, transcription, signal }),
      ),
  }

  return {
    handlers,
    liveId: () => live?.id ?? null,
    async close() {
      for (const end of imports.values()) end.abort()
      // `cancel` closes the sound files without waiting for text. It also leaves the audio folder
      // in place, even without `keepAudio`, because only a finished transcription removes it.
      await live?.meeting.then((meeting) => meeting.cancel()).catch(() => undefined)
    },
  }
}
