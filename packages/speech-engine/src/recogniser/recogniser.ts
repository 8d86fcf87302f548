/** One stretch of speech on its way to text. */
export interface Utterance {
  feed(pcm: Int16Array): void
  /** The text so far. */
  partial(): Promise<string>
  end(): Promise<string>
  cancel(): void
}

/** Turns speech into text, one utterance after the other. */
export interface Recogniser {
  /** Resolves when the model is loaded. Speech may come earlier. */
  load(): Promise<void>
  utterance(): Utterance
  close(): void
}

/** How a model is run, with the paths of its files by their purpose. */
export interface ModelFiles {
  kind: ModelKind
  paths: Record<string, string>
}

/** A model in memory. It hears one utterance at a time. */
export interface RunningModel {
  feed(pcm: Int16Array): Promise<void> | void
  partial(): Promise<string>
  end(): Promise<string>
  cancel(): Promise<void> | void
}

export const MODEL_KINDS = [
  'sphinx',
  'moonshine',
  'transducer',
  'whisper',
  'senseVoice',
  'zipformerCtc',
] as const
export type ModelKind = (typeof MODEL_KINDS)[number]
