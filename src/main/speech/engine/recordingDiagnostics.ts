/*
 * Keeps a JSON-lines log of engine events and of sound during a meeting recording. Starting
 * creates a watch whose counters are raised by level and overlay calls; a heartbeat turns them
 * into a health record every 15 seconds, and ending writes a last one. Lifecycle events and engine
 * lines are logged whether or not a watch exists. All records pass through one writer that
 * swallows failures and one append step that limits the file's size.
 */
import { appendFileSync, mkdirSync, renameSync, statSync } from 'node:fs'
import { join } from 'node:path'
import type { JsonRecord } from '@shared/json/records'
import { every, type Clock } from '@shared/time/clock'
import { readEngineNote } from './engineNotes'

const FILE = 'recording.jsonl'
const MAX_BYTES = 512 * 1024
const HEARTBEAT_MS = 15_000

/** Which engine process a record is about. */
interface EngineContext {
  sidecarPid: number | null
  sidecarGeneration: number
}

/** The life of the speech engine and the health of a meeting's sound, written to a small file. */
export interface RecordingDiagnostics {
  /** A meeting recording is being started: watch its sound. */
  start(): void
  confirmed(): void
  end(): void

  level(rms: unknown, micCallbacks: unknown): void
  overlaySent(): void
  overlayReceived(): void

  lifecycle(event: string, fields?: JsonRecord): void
  /** Reads one line that the engine wrote for people. */
  nativeMessage(line: string, context: EngineContext): void
}

/**
 * State of one recording. Its times are monotonic readings, so a change of the wall clock does not
 * distort ages. The three event counters cover only the span since the last health record.
 */
interface Watch {
  startedAt: number
  isConfirmed: boolean
  levelEvents: number
  nonzeroLevels: number
  overlaySends: number
  overlayReceivedAt: number | null
  levelAt: number | null
  micCallbacks: number | null
  /**
   * The value of `micCallbacks` at the last health record, kept to compute the next delta.
   */
  countedCallbacks: number | null
  hasSound: boolean
  stopHeartbeat(): void
}

export function createRecordingDiagnostics(
  directory: () => string,
  clock: Clock,
): RecordingDiagnostics {
  let watch: Watch | null = null

  const write = (event: string, fields: JsonRecord = {}) => {
    try {
      // The caller's fields are spread last, so a field named `at` or `event` would replace the
      // standard one.
      append(directory(), { at: new Date(clock.now()).toISOString(), event, ...fields })
    } catch {
      // A recording must not fail because its log does.
    }
  }

  // Null means that it has not happened yet, which differs from an age of 0.
  const ageOf = (time: number | null) => (time === null ? null : elapsedSince(time))
  const elapsedSince = (time: number) => Math.round(clock.monotonic() - time)

  function writeHealth(of: Watch) {
    const { micCallbacks, countedCallbacks } = of
    write('capture-health', {
      elapsedMs: elapsedSince(of.startedAt),
      startConfirmed: of.isConfirmed,
      levelEvents: of.levelEvents,
      nonzeroLevels: of.nonzeroLevels,
      overlaySends: of.overlaySends,
      lastOverlayReceiptAgeMs: ageOf(of.overlayReceivedAt),
      lastLevelAgeMs: ageOf(of.levelAt),
      micCallbacks,
      micCallbackDelta:
        micCallbacks === null || countedCallbacks === null ? null : micCallbacks - countedCallbacks,
    })
    // The engine's count is a running total, so the old value is kept for subtraction: 120 at one
    // record and 200 at the next give a delta of 80. The first record with a count has a null
    // delta.
    of.countedCallbacks = micCallbacks
    of.levelEvents = 0
    of.nonzeroLevels = 0
    of.overlaySends = 0
  }

  return {
    start() {
      // A second start without an end replaces the watch; its heartbeat must stop or it would go
      // on writing records for the old one.
      watch?.stopHeartbeat()
      const started: Watch = {
        startedAt: clock.monotonic(),
        isConfirmed: false,
        levelEvents: 0,
        nonzeroLevels: 0,
        overlaySends: 0,
        overlayReceivedAt: null,
        levelAt: null,
        micCallbacks: null,
        countedCallbacks: null,
        hasSound: false,
        stopHeartbeat: every(clock, HEARTBEAT_MS, () => writeHealth(started)),
      }
      watch = started
      write('start-requested')
    },

    confirmed() {
      if (watch) watch.isConfirmed = true
      write('start-confirmed')
    },

    end() {
      if (watch) {
        // Written before the watch is dropped, so that counts since the last heartbeat are not
        // lost.
        writeHealth(watch)
        watch.stopHeartbeat()
        watch = null
      }
      // Written even without a watch, so repeated ends repeat this record.
      write('capture-ended')
    },

    level(rms, micCallbacks) {
      if (!watch) return
      watch.levelEvents += 1
      watch.levelAt = clock.monotonic()
      // `Number.isFinite` is false for anything but a number, so a missing or textual level still
      // counts as an event but not as sound.
      if (Number.isFinite(rms) && Number(rms) > 0) watch.nonzeroLevels += 1
      // A bad count leaves the last good one in place.
      if (!Number.isSafeInteger(micCallbacks) || Number(micCallbacks) < 0) return
      watch.micCallbacks = Number(micCallbacks)
      // Only the first count above zero passes, so the time to the first microphone callback is
      // written once per watch.
      if (watch.hasSound || watch.micCallbacks === 0) return
      watch.hasSound = true
      write('mic-first-callback', { elapsedMs: elapsedSince(watch.startedAt) })
    },

    overlaySent() {
      if (watch) watch.overlaySends += 1
    },

    overlayReceived() {
      if (watch) watch.overlayReceivedAt = clock.monotonic()
    },

    lifecycle: write,

    nativeMessage(line, context) {
      for (const { event, ...fields } of readEngineNote(line)) {
        write(event, { ...context, ...fields })
      }
    },
  }
}

/** The file starts anew when it would grow too large; the one before it is kept. */
function append(directory: string, record: JsonRecord) {
  const line = `${JSON.stringify(record)}\n`
  const path = join(directory, FILE)
  mkdirSync(directory, { recursive: true, mode: 0o700 })
  const size = statSync(path, { throwIfNoEntry: false })?.size
  // The new line is measured in bytes, not characters, and added first: the file may reach exactly
  // 524288 bytes but not pass that by this line.
  if (size !== undefined && size + Buffer.byteLength(line) > MAX_BYTES) {
    // Replaces an earlier `.1` file, so at most two are kept.
    renameSync(path, `${path}.1`)
  }
  appendFileSync(path, line, { mode: 0o600 })
}
