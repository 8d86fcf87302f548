export { type AnswerText, addPiece, NO_ANSWER, wholeText } from './answerText'
export { BuilderComposer } from './BuilderComposer'
export {
  BuilderAnswer,
  BuilderRequest,
  BuilderStep,
  BuilderSteps,
  type StepState,
} from './BuilderMessages'
export { BuilderPanel } from './BuilderPanel'
export { ClearChatDialog, whyNotCleared } from './ClearChatDialog'
