/*
 * Keeps the list of folders that were connected before in one JSON file, shared by the owners who
 * use this program. Nothing is cached: each call reads the file again, and a change writes the
 * whole list back. Callers see just the entries of the owner they pass.
 */
import { randomUUID } from 'node:crypto'
import { basename } from 'node:path'
import type { SavedFolder } from '@shared/bridge'
import { having, text, type Checked } from '@shared/json/checks'
import { isRecord } from '@shared/json/records'
import { readJsonFile, writeJsonFile } from '../../files/jsonFile'
import type { FolderOwner } from './owners'

export const SAVED_FOLDERS_FILE = 'local-folder-shortcuts.json'

const isRemembered = having({ id: text, root: text, name: text, baseUrl: text, userId: text })
type RememberedFolder = Checked<typeof isRemembered>

/** Folders that people connected before. Being saved gives nobody access to them. */
export interface SavedFolders {
  list(owner: FolderOwner): SavedFolder[]
  find(id: string, owner: FolderOwner): SavedFolder | undefined
  remove(id: string, owner: FolderOwner): void
  /** Saves a folder by its real path, or finds it saved already. */
  remember(root: string, owner: FolderOwner): SavedFolder
}

export function createSavedFolders(path: string): SavedFolders {
  function read(): RememberedFolder[] {
    const content = readJsonFile(path)
    // Missing content or another version counts as an empty list.
    if (!isRecord(content) || content.version !== 1) return []
    // Entries that do not fit are dropped one by one; the rest stay usable.
    return Array.isArray(content.shortcuts) ? content.shortcuts.filter(isRemembered) : []
  }
  const write = (shortcuts: RememberedFolder[]) => writeJsonFile(path, { version: 1, shortcuts })
  // The instanceId plays no part: the same user at the same base URL finds the folders again under
  // another instance.
  const belongsTo =
    ({ baseUrl, userId }: FolderOwner) =>
    (folder: RememberedFolder) =>
      folder.baseUrl === baseUrl && folder.userId === userId
  const list = (owner: FolderOwner) => read().filter(belongsTo(owner)).map(toSavedFolder)

  return {
    list,
    find: (id, owner) => list(owner).find((folder) => folder.id === id),
    remove(id, owner) {
      const known = read()
      // An entry goes only if both id and owner match, so nobody removes a folder of another
      // owner.
      const kept = known.filter((folder) => folder.id !== id || !belongsTo(owner)(folder))
      if (kept.length < known.length) write(kept)
    },
    remember(root, owner) {
      // Duplicates are judged per owner: two users who connect the same root get an entry each.
      const known = list(owner).find((folder) => folder.path === root)
      if (known) return known
      const { baseUrl, userId } = owner
      const folder = { id: randomUUID(), root, name: basename(root), baseUrl, userId }
      // Starts from the unfiltered list, as writing only this owner's entries would erase those of
      // the others.
      write([...read(), folder])
      return toSavedFolder(folder)
    },
  }
}

const toSavedFolder = ({ id, name, root }: RememberedFolder): SavedFolder => ({
  id,
  name,
  path: root,
})
