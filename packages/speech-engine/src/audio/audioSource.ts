import type { InputDevice } from '@shared/speechProtocol'

/** A microphone (null: the one that the system prefers), or what the computer plays. */
export type SoundSource = { microphone: string | null } | 'system'

/** The kind of failure when there is no microphone to record. */
export const NO_MICROPHONE = 'no-microphone'

export interface CaptureListener {
  onPcm(pcm: Int16Array): void
  /** The sound ended by itself: the device went away, or its server did. */
  onLost(reason: string): void
}

export interface Capture {
  /** Resolves when everything that was said before has arrived. */
  stop(): Promise<void>
}

/** Where sound comes from. Each system has its own. */
export interface AudioSource {
  devices(): Promise<InputDevice[]>
  /** Resolves at the first sound, not when the recorder starts. */
  capture(source: SoundSource, listener: CaptureListener): Promise<Capture>
  /** Names the other programs that use a microphone, whenever that changes. */
  watchUse(onChange: (apps: string[]) => void): () => void
}
