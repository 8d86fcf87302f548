export { createMeetings } from './runtime'
export type { Meetings } from './types'
