/*
 * Keeps the list of saved folders in step with the desktop bridge, along with how the last read
 * went and which folder is being removed. Nothing is loaded until the caller runs read.
 */
import type { LoomwellBridge, SavedFolder } from '@shared/bridge'
import { useState } from 'react'

type FolderBridge = Pick<LoomwellBridge['localBridge'], 'listShortcuts' | 'removeShortcut'>

/** The folders that this person used before. */
export function useSavedFolders(bridge: FolderBridge | undefined) {
  const [folders, setFolders] = useState<readonly SavedFolder[]>([])
  const [reading, setReading] = useState<'running' | 'failed' | 'done'>('running')
  const [removingId, setRemovingId] = useState<string | null>(null)

  return {
    folders,
    reading,
    removingId,
    async read() {
      // Without a bridge the state stays at "running".
      if (!bridge) return
      setReading('running')
      try {
        setFolders(await bridge.listShortcuts())
        setReading('done')
      } catch {
        setReading('failed')
      }
    },
    // An id already in the list leaves the list unchanged, order included.
    add: (folder: SavedFolder) =>
      setFolders((now) => (now.some(({ id }) => id === folder.id) ? now : [...now, folder])),
    /** Forgets the folder; its files stay. */
    async remove(id: string) {
      setRemovingId(id)
      try {
        // The row goes only after the bridge has succeeded. A failure reaches the caller, with
        // removingId already cleared.
        await bridge?.removeShortcut(id)
        setFolders((now) => now.filter((folder) => folder.id !== id))
      } finally {
        setRemovingId(null)
      }
    },
  }
}
