/*
 * Exports the reader's parts, with two of its views behind dynamic imports so that their modules
 * load separately.
 */
import { lazyPage } from '@renderer/services/workspace/lazyPage'

export { DocumentReader } from './DocumentReader'
export { NodeActions } from './NodeActions'
export const PinnedApplicationView = lazyPage(
  async () => (await import('./PinnedApplicationView')).PinnedApplicationView,
)
export const WorkflowFileView = lazyPage(
  async () => (await import('./WorkflowFileView')).WorkflowFileView,
)
