export { SAMPLE_PASSWORD } from './seed/people.ts'
export { createSampleDeployment, type SampleDeploymentOptions } from './deployment.ts'
export type { SampleDeployment } from './world.ts'
export { propose } from './testing/propose.ts'
