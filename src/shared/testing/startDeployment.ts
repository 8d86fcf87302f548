import { createSampleDeployment, type SampleDeployment } from '@loomwell/sample-deployment'
import { atEnd } from './atEnd'

/** A deployment for one test, or for all tests of a file when it is started outside them. */
export async function startDeployment(
  ...options: Parameters<typeof createSampleDeployment>
): Promise<SampleDeployment> {
  const deployment = await createSampleDeployment(...options)
  atEnd(deployment.close)
  return deployment
}
