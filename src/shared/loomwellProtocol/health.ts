import { isRecord, textOf } from '../json/records'

/** Whether a deployment is well, as it says itself. */
export interface DeploymentHealth {
  ok: boolean
  status: string
  /** The API base that was asked. */
  baseUrl: string
  root: string | null
}

export function parseHealth(answer: unknown, baseUrl: string): DeploymentHealth {
  const status = (isRecord(answer) ? textOf(answer.status) : undefined) ?? 'unknown'
  return { ok: status === 'ok' || status === 'healthy', status, baseUrl, root: '' }
}
