import type { AudioPresence } from '@shared/bridge'
import { hasAudio } from './folders'

export const STRANDED = "Transcription didn't finish."

/** Tells a person whether the sound can be read once more. */
export const messageOfStranded = (audio: AudioPresence): string =>
  hasAudio(audio)
    ? "Transcription didn't finish — the audio was saved. Try Retranscribe."
    : STRANDED

export const messageOf = (error: unknown): string =>
  error instanceof Error ? error.message : String(error)

/** What to tell of a recording that failed: an engine that is gone says nothing a person could use. */
export function wordFailure(error: unknown, audio: AudioPresence): string {
  const message = messageOf(error)
  return /timed out|process exited/i.test(message) ? messageOfStranded(audio) : message
}
