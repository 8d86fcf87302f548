/*
 * Asks the deployment for its health, either directly from the page or through a command that has
 * the page's request as its alternative.
 */
import { recordOf, textOf } from '@shared/json/records'
import { parseHealth, type DeploymentHealth } from '@shared/loomwellProtocol'
import type { LoomwellTransport } from './transport'

/** Asks from the page itself whether the deployment is well. */
export async function fetchLoomwellHealth(transport: LoomwellTransport): Promise<DeploymentHealth> {
  const answer = await transport.fetchLoomwellJson('/health', { isPublic: true })
  return parseHealth(answer, transport.apiBase)
}

/** Fails unless the deployment answers and is well. */
export async function checkHealth(transport: LoomwellTransport): Promise<DeploymentHealth> {
  // The command gets the origin alone, without any path of `apiBase`; the result below names the
  // full `apiBase`.
  const baseUrl = new URL(transport.apiBase).origin
  const answer = await transport.runCommandOr('loomwell_health', { baseUrl }, () =>
    fetchLoomwellHealth(transport),
  )
  const { ok, status, root } = recordOf(answer)
  // Only a literal `true` counts as well. An empty status is replaced too, so the message always
  // names something.
  if (ok !== true) {
    const state = textOf(status) || 'an unhealthy status'
    throw new Error(`Loomwell health check returned ${state}.`)
  }
  return { ok, status: String(status), baseUrl: transport.apiBase, root: textOf(root) ?? null }
}
