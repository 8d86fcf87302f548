export { createRecordings, type Recordings } from './createRecordings'
