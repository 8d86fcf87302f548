export { killCommandsOf, killMarked } from './processTree'
export { CommandRefusal } from './refusal'
export { runCommand } from './runCommand'
