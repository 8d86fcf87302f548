import { createContext, type ReactNode, useContext } from 'react'
import { readWorkflowCapabilities, type WorkflowCapabilities } from '../loomwell/capabilities'
import { isFinalFailure } from '../reading/readUntilAnswered'
import { asSentence, failureMessage } from '../loomwell/transport'
import { useResource } from '../reading/useResource'
import type { Connection } from './connection'

const NO_WORKFLOWS: WorkflowCapabilities = {
  hasWorkflows: false,
  hasCommandCentre: false,
  hasReviews: false,
  protocol: 2,
}

interface KnownCapabilities {
  /** Null while the deployment has not said anything. */
  value: WorkflowCapabilities | null
  /** Why it has not, in words for people. */
  failure?: string
  /** Asks again at once. */
  retry?(): void
}

const CapabilitiesContext = createContext<KnownCapabilities>({ value: NO_WORKFLOWS })

export const WorkflowCapabilitiesProvider = ({
  children,
  ...known
}: KnownCapabilities & { children: ReactNode }) => (
  <CapabilitiesContext value={known}>{children}</CapabilitiesContext>
)

/** Reads what the deployment can do with workflows, however long it is away. */
export function useReadWorkflowCapabilities(connection: Connection | null): KnownCapabilities {
  const { data, error, refresh } = useResource(
    connection && ((signal) => readWorkflowCapabilities(connection.transport, signal)),
    { connection },
  )
  // Whoever refuses the question is a deployment from before workflows.
  if (!connection || (!data && isFinalFailure(error))) return { value: NO_WORKFLOWS }
  if (data || !error) return { value: data }
  return { value: null, failure: asSentence(failureMessage(error)), retry: () => void refresh() }
}

/*
 * Each of these is null as long as nobody knows. Wait then: to take it for a no would hide workflows, or open
 * what only older deployments need.
 */

/** Whether the deployment has workflows. */
export const useWorkflowCapability = () =>
  useContext(CapabilitiesContext).value?.hasWorkflows ?? null

/** Whether it has the command centre of workflows, and not only what older deployments had. */
export const useWorkflowCommandCentre = () =>
  useContext(CapabilitiesContext).value?.hasCommandCentre ?? null

/** Whether its runs can ask people for words, and not only for a decision. */
export const useWorkflowReviews = () => useContext(CapabilitiesContext).value?.hasReviews ?? null

/** The protocol that its workflows and their notifications speak. */
export const useWorkflowProtocol = () => useContext(CapabilitiesContext).value?.protocol ?? null

/** Why nobody knows it yet: for whatever waits. Undefined while nothing has gone wrong. */
export const useCapabilitiesFailure = () => useContext(CapabilitiesContext).failure

export const useCapabilitiesRetry = () => useContext(CapabilitiesContext).retry
