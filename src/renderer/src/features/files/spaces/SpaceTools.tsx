/*
 * Gives the row of a Space a button for its members and a menu for renaming or deleting it. One
 * open state says which of menu, rename form and delete dialog is shown, so two of them never show
 * together. The members dialog is not drawn here: its button writes the tree and the Space to the
 * managedSpace store, and the layer that reads the store draws it.
 */
import { Ellipsis, UserPlus } from 'lucide-react'
import { useRef, useState } from 'react'
import { ConfirmDialog } from '@renderer/kit/controls/ConfirmDialog'
import { FloatingMenu, FloatingMenuItem } from '@renderer/kit/controls/FloatingMenu'
import { IconButton } from '@renderer/kit/controls/IconButton'
import type { KnowledgeFolder } from '@renderer/services/loomwell/knowledge/spaces'
import { useConnection } from '@renderer/services/session/connection'
import type { SpacesTree } from '../tree/createSpacesTree'
import { managedSpace } from './managedSpace'
import { RenameSpaceForm } from './RenameSpaceForm'
import { nameOfSpace, rowOfSpace } from './spaceRow'
import { deleteSpace } from './spaceChanges'
import './SpaceTools.css'

interface SpaceToolsProps {
  space: KnowledgeFolder
  tree: SpacesTree
}

/** What whoever manages a Space can do with it, at the end of its row. */
export function SpaceTools({ space, tree }: SpaceToolsProps) {
  const connection = useConnection()
  const menuButton = useRef<HTMLButtonElement>(null)
  // The menu's onClose clears this only while it still says 'menu'. A close that arrives after
  // Rename or Delete was chosen therefore does not undo the choice.
  const [open, setOpen] = useState<'menu' | 'rename' | 'delete' | null>(null)
  const close = () => setOpen(null)
  const label = nameOfSpace(space)
  if (!connection) return null
  // The form takes the place of both buttons, so menuButton has no element until close brings them
  // back.
  if (open === 'rename') {
    return <RenameSpaceForm connection={connection} space={space} tree={tree} onClose={close} />
  }
  return (
    <>
      <IconButton
        className="space-tool"
        variant="borderless"
        size="xs"
        aria-label={`Manage ${label} members`}
        title="Members"
        onClick={() => managedSpace.setState({ tree, space }, true)}
      >
        <UserPlus />
      </IconButton>
      <IconButton
        ref={menuButton}
        className="space-tool"
        variant="borderless"
        size="xs"
        aria-label={`${label} menu`}
        aria-haspopup="menu"
        aria-expanded={open === 'menu'}
        title="More"
        onClick={() => setOpen(open === 'menu' ? null : 'menu')}
      >
        <Ellipsis />
      </IconButton>
      {open === 'menu' && (
        <FloatingMenu
          label={`${label} menu`}
          anchorRef={menuButton}
          onClose={() => setOpen((current) => (current === 'menu' ? null : current))}
        >
          <FloatingMenuItem onSelect={() => setOpen('rename')}>Rename</FloatingMenuItem>
          <FloatingMenuItem danger onSelect={() => setOpen('delete')}>
            Delete
          </FloatingMenuItem>
        </FloatingMenu>
      )}
      {open === 'delete' && (
        <ConfirmDialog
          title={`Delete "${space.name}"?`}
          confirmLabel="Delete"
          danger
          returnFocusRef={rowOfSpace(space)}
          onConfirm={() => {
            // The dialog goes before the request is sent and does not wait for the answer. The
            // promise can be dropped because deleteSpace catches a failed request and reports it
            // in a toast.
            close()
            void deleteSpace(connection, tree, space)
          }}
          onClose={close}
        >
          {null}
        </ConfirmDialog>
      )}
    </>
  )
}
