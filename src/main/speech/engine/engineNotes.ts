/** A record for the diagnostics, read out of a line that the engine wrote for people. */
export interface EngineNote {
  event: string
  stage?: string
  state?: string
  elapsedMs?: number
  buildMs?: number
}

/**
 * Anchored at both ends: a startup line with anything before or after it does not match and falls
 * through to the marker search.
 */
const STARTUP_STAGE =
  /^\[speech\] meeting mic startup stage=(resolve-device-config|build-stream|play-stream) state=(begin|complete|failed) elapsedMs=(\d+)$/

/** What a line contains, and the kind of record that it becomes. */
const MARKERS = {
  'meeting mic capture stalled': 'mic-stalled',
  'meeting mic capture (re)build failed': 'mic-build-failed',
  'meeting mic capture stream (re)built': 'mic-built',
  'meeting mic capture rebuild requested': 'mic-rebuild-requested',
  'meeting mic capture thread did not stop': 'mic-stop-detached',
  'meeting mic audio stream error': 'mic-stream-error',
  'system-audio capture start requested': 'system-audio-start-requested',
  'system-audio capture stop requested': 'system-audio-stop-requested',
  'system-audio capture stopped': 'system-audio-stopped',
  'system-audio tap (re)built': 'system-audio-built',
  'system-audio tap rebuild failed': 'system-audio-build-failed',
  'tearing down and rebuilding': 'system-audio-rebuild-requested',
  'but suppressing the rebuild': 'system-audio-rebuild-rate-limited',
  'system-audio capture unavailable': 'system-audio-unavailable',
  'system-audio capture permission denied': 'system-audio-permission-denied',
}

/**
 * Tries the exact startup pattern first, then the markers. A line ending in `stage=play-stream
 * state=complete elapsedMs=42` becomes one `mic-startup-stage` note with `elapsedMs` 42; a line
 * matching nothing gives an empty array.
 */
export function readEngineNote(line: string): EngineNote[] {
  const [, stage, state, elapsed] = STARTUP_STAGE.exec(line) ?? []
  if (stage) {
    const elapsedMs = Number(elapsed)
    // A run of digits too long for an exact integer drops the time but keeps the note.
    const time = Number.isSafeInteger(elapsedMs) ? { elapsedMs } : {}
    return [{ event: 'mic-startup-stage', stage, state, ...time }]
  }
  // A line that contains several markers yields one note for each, in the order of the table.
  return Object.entries(MARKERS)
    .filter(([marker]) => line.includes(marker))
    .map(([, event]) => (event === 'mic-built' ? { event, ...buildTime(line) } : { event }))
}

function buildTime(line: string) {
  // Accepts whole and fractional times, with or without a space: both `in 12.5 ms` and `in 12.5ms`
  // give 12.5. Without such a time the note has no `buildMs`.
  const [, ms] = /\bin (\d+(?:\.\d+)?) ?ms\b/.exec(line) ?? []
  return ms === undefined ? {} : { buildMs: Number(ms) }
}
