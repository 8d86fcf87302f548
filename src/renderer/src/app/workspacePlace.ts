import type { Session } from '@shared/session'
import { createStore } from 'zustand/vanilla'
import { providedValue } from '@renderer/kit/lib/providedValue'
import type { ReadableStore } from '@renderer/kit/lib/readableStore'
import {
  createWorkspaceStatus,
  type WorkspaceStatus,
} from '@renderer/services/workspace/workspaceStatus'
import type { Workspace } from './workspace'

/** Where a window keeps its workspace. The sign-in screen does without, so that it comes sooner. */
export interface WorkspacePlace {
  /** Null until it is made for the first person who signs in. Whoever comes next has the same one. */
  readonly store: ReadableStore<Workspace | null>
  readonly status: WorkspaceStatus
  /** Another person or deployment is on screen; null while nobody is signed in. */
  enter(session: Session | null): void
  /** Makes the workspace, unless there is one. */
  fill(create: () => Workspace): void
}

export function createWorkspacePlace(): WorkspacePlace {
  const store = createStore<Workspace | null>()(() => null)
  let session: Session | null = null
  return {
    store,
    status: createWorkspaceStatus(),
    enter(next) {
      session = next
      store.getState()?.enter(next)
    },
    fill(create) {
      if (store.getState()) return
      const workspace = create()
      workspace.enter(session)
      store.setState(workspace, true)
    },
  }
}

export const [WorkspacePlaceProvider, useWorkspacePlace] = providedValue<WorkspacePlace>(
  'the place of the workspace',
)
