import type { NavigateOptions } from '@renderer/kit/router/pageHistory'
import type { Connection } from '../session/connection'
import type { WorkspaceStatus } from './workspaceStatus'

/** What the controllers of a workspace need of the window around them. */
export interface WorkspacePorts {
  /** The newest; null while nobody is signed in. Its session ends before the next one is there. */
  connection(): Connection | null
  status: WorkspaceStatus
  navigate(path: string, options?: NavigateOptions): void
}
