export { createRecogniser } from './createRecogniser'
export { MODEL_KINDS } from './recogniser'
export type { ModelFiles, Recogniser, Utterance } from './recogniser'
