export { createCaptureSlot, type CaptureSlot } from './captureSlot'
export { SpeechEngineError } from './errors'
export { createRecordingDiagnostics, type RecordingDiagnostics } from './recordingDiagnostics'
export { createSpeechEngine, type SpeechEngine } from './speechEngine'
