export { useIsRecording } from './activeRecording'
export { RecordingControl } from './RecordingControl'
export { RecordingMeter } from './RecordingMeter'
