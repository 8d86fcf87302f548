import type { ComponentType } from 'react'
import type { WorkflowBuilderPanelProps } from '../editorTypes'

/** The chat in which an agent builds a workflow. Null until there is one: its tab is not offered then. */
export const WorkflowBuilderPanel: ComponentType<WorkflowBuilderPanelProps> | null = null
