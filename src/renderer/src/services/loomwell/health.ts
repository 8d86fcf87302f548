import { isRecord, textOf } from '@shared/json/records'
import type { LoomwellTransport } from './transport'

export interface DeploymentHealth {
  ok: boolean
  status: string
  baseUrl: string
  root: string | null
}

/** Asks from the page itself whether the deployment is well. */
export async function fetchLoomwellHealth(transport: LoomwellTransport): Promise<DeploymentHealth> {
  const answer = await transport.fetchLoomwellJson('/health', { isPublic: true })
  const status = (isRecord(answer) ? textOf(answer.status) : undefined) ?? 'unknown'
  const ok = status === 'ok' || status === 'healthy'
  return { ok, status, baseUrl: transport.apiBase, root: '' }
}

/** Fails unless the deployment answers and is well. */
export async function checkHealth(transport: LoomwellTransport): Promise<DeploymentHealth> {
  const answer = await transport.invokeLoomwell('loomwell_health', {}, () =>
    fetchLoomwellHealth(transport),
  )
  const { ok, status, root } = isRecord(answer) ? answer : {}
  if (ok !== true) {
    const state = textOf(status) || 'an unhealthy status'
    throw new Error(`Loomwell health check returned ${state}.`)
  }
  return { ok, status: String(status), baseUrl: transport.apiBase, root: textOf(root) ?? null }
}
