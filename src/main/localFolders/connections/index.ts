export { connectFolder } from './connectFolder'
export {
  createFolderConnections,
  type FolderConnection,
  type FolderConnections,
} from './connections'
export { createLeases } from './leases'
export { createFolderOwners, type FolderOwners } from './owners'
export { createSavedFolders, SAVED_FOLDERS_FILE } from './savedFolders'
