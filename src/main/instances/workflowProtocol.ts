import { isRecord } from '@shared/json/records'
import { httpJson } from '../loomwellClient/transport'
import type { InstanceContext } from './context'

export type WorkflowProtocol = 2 | 3

const workflowProtocolFromCapabilities = (value: unknown): WorkflowProtocol =>
  isRecord(value) && value.workflowTriggersV3 === true ? 3 : 2

/** Asks the deployment once which workflow protocol it speaks; a failed question is asked again. */
export function createWorkflowProtocol(context: InstanceContext): () => Promise<WorkflowProtocol> {
  let known: Promise<WorkflowProtocol> | null = null

  async function ask(): Promise<WorkflowProtocol> {
    const baseUrl = context.roster.find(context.instanceId)?.baseUrl ?? ''
    try {
      const { clock } = context
      return workflowProtocolFromCapabilities(
        await httpJson(baseUrl, 'GET', '/deployment/capabilities', { clock }),
      )
    } catch {
      known = null
      return 2
    }
  }
  return () => (known ??= ask())
}
