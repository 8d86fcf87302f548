import type { AudioPresence } from '@shared/bridge'
import { hasAudio } from './folders'

export const STRANDED = "Transcription didn't finish."

/** Says whether the sound can be transcribed again. */
export const messageOfStranded = (audio: AudioPresence): string =>
  hasAudio(audio) ? "Transcription didn't finish — the audio was saved. Try Transcribe." : STRANDED

/** The same failure once the sound is gone, so that there is nothing left to try. */
export const withoutAdvice = (message: string): string =>
  message.replace(/ — (the audio was saved\. )?try (Re)?transcribe\.$/i, '.')

const DISK_FULL = /ENOSPC|EDQUOT|no space left/i

export function messageOf(error: unknown): string {
  const message = error instanceof Error ? error.message : String(error)
  return DISK_FULL.test(message) ? 'The disk is full.' : message
}

/** The message of a failed recording. Nobody can use the error of an engine that ended or hangs. */
export function wordFailure(error: unknown, audio: AudioPresence): string {
  const message = messageOf(error)
  return /timed out|process exited/i.test(message) ? messageOfStranded(audio) : message
}
