import type { Instances } from '../instances'
import { serverApiBaseUrl } from '../loomwellClient/transport'
import { findDeployment } from './deploymentArgument'
import type { Parts } from './parts'

/** Does what a launch asked for: follow a link, or connect to a deployment. */
export async function followLaunchArguments(
  { deepLinks, instances }: Pick<Parts, 'deepLinks' | 'instances'>,
  launchArguments: readonly string[],
): Promise<void> {
  deepLinks.handleLaunchArguments(launchArguments)
  const deployment = findDeployment(launchArguments)
  if (!deployment) return
  try {
    await connectTo(instances, deployment)
  } catch (error) {
    const reason = error instanceof Error ? error.message : String(error)
    console.error(`[startup] cannot use the deployment of the launch: ${reason}`)
  }
}

async function connectTo({ rosterActions, roster }: Instances, address: string) {
  const baseUrl = serverApiBaseUrl(address)
  if (roster.active()?.baseUrl === baseUrl) return
  const known = roster.instances.find((instance) => instance.baseUrl === baseUrl)
  if (known) await rosterActions.switchTo(known.id)
  else await rosterActions.add(address)
}
