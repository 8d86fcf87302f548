import { createContext, useContext, type ReactNode } from 'react'

interface Capabilities {
  /** Whether the deployment has workflows; null while that is unknown. */
  workflowsEnabled: boolean | null
  hasCommandCentre: boolean
  /** Events and triggers of workflows speak protocol 3. */
  hasTriggersV3: boolean
}

const CapabilitiesContext = createContext<Capabilities>({
  workflowsEnabled: false,
  hasCommandCentre: false,
  hasTriggersV3: false,
})

export const WorkflowCapabilities = ({
  children,
  ...value
}: Capabilities & { children: ReactNode }) => (
  <CapabilitiesContext value={value}>{children}</CapabilitiesContext>
)

export const useWorkflowCapability = () => useContext(CapabilitiesContext).workflowsEnabled
export const useWorkflowCommandCentre = () => useContext(CapabilitiesContext).hasCommandCentre
export const useWorkflowTriggersV3 = () => useContext(CapabilitiesContext).hasTriggersV3
