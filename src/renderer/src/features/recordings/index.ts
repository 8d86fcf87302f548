export { useIsRecording } from './activeRecording'
export { NoteHandOffScope } from './note/NoteHandOffScope'
export { RecordingControl } from './RecordingControl'
export { RecordingMeter } from './RecordingMeter'
