export { createRecogniser } from './createRecogniser'
export { MODEL_KINDS } from './recogniser'
export type { ModelFiles, ModelKind, Recogniser, Utterance } from './recogniser'
