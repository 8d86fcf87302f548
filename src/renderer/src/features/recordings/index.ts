export { useIsRecording } from './activeRecording'
export { RecordingControl, type RecordingControlProps } from './RecordingControl'
export { RecordingMeter, type RecordingMeterProps } from './RecordingMeter'
