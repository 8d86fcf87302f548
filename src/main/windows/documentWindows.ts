import type { HostWindow } from '@loomwell/desktop-host'
import type { Roster } from '../instances'
import type { WindowState } from '../windowState'
import type { CreateWindow } from './createWindow'
import { isSafeDocumentWindowPath } from './documentPath'

export interface DocumentWindowDeps {
  createWindow: CreateWindow
  roster: Roster
  state: WindowState
  loadApp(window: HostWindow): void
}

/** Opens a knowledge path in a window of its own, bound to the deployment in use. */
export const createDocumentWindowOpener =
  ({ createWindow, roster, state, loadApp }: DocumentWindowDeps) =>
  async (path: string): Promise<void> => {
    if (!isSafeDocumentWindowPath(path)) throw new Error('Invalid document path.')
    const instanceId = roster.active()?.id
    if (!instanceId) throw new Error('No active Instance. Sign in to a Deployment first.')
    const bounds = await state.documentWindowBounds()
    const window = createWindow({ role: 'document', path, instanceId }, bounds)
    state.followDocumentWindow(window)
    window.onFirstFrame(() => window.focus())
    loadApp(window)
  }
