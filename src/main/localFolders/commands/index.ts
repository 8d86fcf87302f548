export { killMarked } from './processTree'
export { CommandRefusal } from './refusal'
export { runCommand, type CommandRecord } from './runCommand'
