import { createContext, useContext } from 'react'

/** Whether the deployment has workflows; null while that is unknown. */
export const WorkflowCapabilityContext = createContext<boolean | null>(false)
export const WorkflowCommandCentreContext = createContext(false)
/** Whether events and triggers of workflows speak protocol 3. */
export const WorkflowTriggersV3Context = createContext(false)

export const useWorkflowCapability = (): boolean | null => useContext(WorkflowCapabilityContext)
export const useWorkflowCommandCentre = (): boolean => useContext(WorkflowCommandCentreContext)
export const useWorkflowTriggersV3 = (): boolean => useContext(WorkflowTriggersV3Context)
