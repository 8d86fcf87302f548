/*
 * Shows the members dialog for the Space held in the managedSpace store, as long as that entry
 * belongs to the tree of the current connection. The inner component compares the entry with the
 * Spaces the tree lists now, and empties the store once the Space may no longer be managed.
 */
import { useEffect, useState } from 'react'
import { useStore } from 'zustand'
import type { KnowledgeFolder } from '@renderer/services/loomwell/knowledge/spaces'
import { type Connection, useConnection } from '@renderer/services/session/connection'
import { type SpacesTree, spacesTreeOf } from '../tree/createSpacesTree'
import { closeManagedSpace, managedSpace } from './managedSpace'
import { SpaceMembersDialog } from './SpaceMembersDialog'

/** Draws the members of the Space that somebody manages. */
export function SpaceMembersLayer() {
  const connection = useConnection()
  const managed = useStore(managedSpace)
  // The store outlives this component, so without this a later mount would open the dialog again.
  useEffect(() => closeManagedSpace, [])
  if (!connection || managed?.tree !== spacesTreeOf(connection)) return null
  return <ManagedSpace key={managed.space.id} {...managed} connection={connection} />
}

interface ManagedSpaceProps {
  connection: Connection
  tree: SpacesTree
  space: KnowledgeFolder
}

/** Follows the Space in the tree, and keeps it on screen while the tree reads its Spaces again. */
function ManagedSpace({ connection, tree, space }: ManagedSpaceProps) {
  const { spaces, spacesStatus } = useStore(tree.store)
  const listed = spaces.find(({ id }) => id === space.id)
  const [followed, setFollowed] = useState(listed)
  const [shown, setShown] = useState(space)
  // What onChanged put into shown stays until the tree lists a new object for the Space. Comparing
  // with followed keeps the old object from undoing it.
  if (listed && listed !== followed) {
    setFollowed(listed)
    setShown(listed)
  }
  const isManaged = listed
    ? listed.role === 'admin' && listed.accessSource !== 'company_wide'
    : spacesStatus !== 'known'
  useEffect(() => {
    if (!isManaged) closeManagedSpace()
  }, [isManaged])
  return (
    isManaged && (
      <SpaceMembersDialog
        connection={connection}
        tree={tree}
        space={shown}
        onChanged={setShown}
        onClose={closeManagedSpace}
      />
    )
  )
}
