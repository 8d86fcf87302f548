/** What the engine says to the process that holds a model. */
export type ToWorker =
  | { action: 'feed'; utterance: number; pcm: Int16Array }
  | { action: 'partial' | 'end'; utterance: number; call: number }
  | { action: 'cancel'; utterance: number }

export type FromWorker =
  | { event: 'loaded' }
  | { event: 'failed'; message: string }
  | { event: 'answer'; call: number; text: string }
  | { event: 'refusal'; call: number; message: string }
