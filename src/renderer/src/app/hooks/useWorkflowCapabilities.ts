import { orFalse, useReading } from '@renderer/services/useReading'
import {
  readWorkflowCapability,
  readWorkflowCommandCentreCapability,
  readWorkflowTriggersV3Capability,
} from '@renderer/services/loomwell/capabilities'
import type { Connection } from '@renderer/services/session/connection'

const readWorkflows = orFalse(readWorkflowCapability)
const readCommandCentre = orFalse(readWorkflowCommandCentreCapability)
const readTriggersV3 = orFalse(readWorkflowTriggersV3Capability)

/** What the deployment can do with workflows. Whether it has them at all is null until it has said so. */
export function useWorkflowCapabilities(connection: Connection | null) {
  const workflows = useReading(connection, readWorkflows)
  const commandCentre = useReading(connection, readCommandCentre)
  const triggersV3 = useReading(connection, readTriggersV3)
  return {
    workflowsEnabled: connection ? workflows : false,
    hasCommandCentre: workflows === true && commandCentre === true,
    hasTriggersV3: triggersV3 === true,
  }
}
