export type { DeploymentClock } from './clock.ts'
export { SAMPLE_PASSWORD } from './seed/people.ts'
export {
  createSampleDeployment,
  type SampleDeployment,
  type SampleDeploymentOptions,
} from './deployment.ts'
export type { Fault } from './http/faults.ts'
export type { LoggedFrame, LoggedRequest } from './http/traffic.ts'
