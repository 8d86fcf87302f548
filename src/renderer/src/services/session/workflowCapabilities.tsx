import { createContext, type ReactNode, useContext } from 'react'
import { readWorkflowCapabilities, type WorkflowCapabilities } from '../loomwell/capabilities'
import { isFinalFailure } from '../loomwell/readUntilAnswered'
import { useResource } from '../useResource'
import type { Connection } from './connection'

const NO_WORKFLOWS: WorkflowCapabilities = {
  hasWorkflows: false,
  hasCommandCentre: false,
  protocol: 2,
}

const CapabilitiesContext = createContext<WorkflowCapabilities | null>(NO_WORKFLOWS)

interface WorkflowCapabilitiesProviderProps {
  /** Null while the deployment has not said anything. */
  value: WorkflowCapabilities | null
  children: ReactNode
}

export const WorkflowCapabilitiesProvider = ({
  value,
  children,
}: WorkflowCapabilitiesProviderProps) => (
  <CapabilitiesContext value={value}>{children}</CapabilitiesContext>
)

/** Reads what the deployment can do with workflows. Null until it has answered, however long it is away. */
export function useReadWorkflowCapabilities(
  connection: Connection | null,
): WorkflowCapabilities | null {
  const { data, error } = useResource(
    connection && ((signal) => readWorkflowCapabilities(connection.transport, signal)),
    { connection },
  )
  if (!connection) return NO_WORKFLOWS
  // Whoever refuses the question is a deployment from before workflows.
  return data ?? (isFinalFailure(error) ? NO_WORKFLOWS : null)
}

/*
 * Each of these is null as long as nobody knows. Wait then: to take it for a no would hide workflows, or open
 * what only older deployments need.
 */

/** Whether the deployment has workflows. */
export const useWorkflowCapability = () => useContext(CapabilitiesContext)?.hasWorkflows ?? null

/** Whether it has the command centre of workflows, and not only what older deployments had. */
export const useWorkflowCommandCentre = () =>
  useContext(CapabilitiesContext)?.hasCommandCentre ?? null

/** The protocol that its workflows and their notifications speak. */
export const useWorkflowProtocol = () => useContext(CapabilitiesContext)?.protocol ?? null
