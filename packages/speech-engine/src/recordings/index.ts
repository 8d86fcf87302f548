export { createRecordings } from './createRecordings'
