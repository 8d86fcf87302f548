/*
 * Shows the one overlay that is open over the tree, chosen by overlay.kind: the menu of a row, the
 * dialog for a new Space, or a dialog about a target. The overlay itself lives with the caller,
 * and onChange replaces it, which is how a choice in the menu leads to a dialog. When an item
 * leaves its place, the steps run in a fixed order: the row is announced as leaving, the overlay
 * closes, and then the result is handled or the removal begins.
 */
import type { RefObject } from 'react'
import type { ReaderEntityHint } from '@shared/knowledge/entityKind'
import { ConfirmDialog } from '@renderer/kit/controls/ConfirmDialog'
import type { Connection } from '@renderer/services/session/connection'
import { ClassifyFolderDialog } from '../classification/ClassifyFolderDialog'
import type { DestinationSpace } from '../moving/destinations'
import { finishRelocation } from '../moving/finishRelocation'
import { MoveToFolderModal, type RelocationResult } from '../moving/MoveToFolderModal'
import { CreateSpaceDialog } from '../spaces/CreateSpaceDialog'
import { RecoverConfirmModal } from '../trash/RecoverConfirmModal'
import { deletePermanently, moveToTrash } from '../trash/throwAway'
import type { SpacesTree } from './createSpacesTree'
import { TreeMenu } from './TreeMenu'
import { FILE_AREAS } from './treeRows'
import type { TreeOverlay } from './treeTarget'

interface TreeOverlaysProps {
  connection: Connection
  tree: SpacesTree
  overlay: TreeOverlay
  anchorRef: RefObject<HTMLElement | null>
  /**
   * Takes a function instead of a value, so that a change can look at what is open at that moment
   * and not at what was open when the handler was made.
   */
  onChange(change: (current: TreeOverlay | null) => TreeOverlay | null): void
  onNewFolder(parentPath: string): void
  onOpenAccess(path: string, hint: ReaderEntityHint): void
  onMoved(from: string, to: string): void
  /** The row of this path is about to go: the focus has to find another one. */
  onLeaveRow(path: string): void
}

/** The menu of a row, and the dialogs that it leads to. */
export function TreeOverlays({
  connection,
  tree,
  overlay,
  anchorRef,
  onChange,
  onNewFolder,
  onOpenAccess,
  onMoved,
  onLeaveRow,
}: TreeOverlaysProps) {
  /** Whoever is done late closes nothing that was opened since. */
  const close = () => onChange((current) => (current === overlay ? null : current))

  if (overlay.kind === 'menu') {
    const { target, isRoot, at } = overlay
    const { path, hint } = target
    // The key joins path and point, so a menu opened elsewhere is mounted afresh: "sales 40 120"
    // and "sales 60 200" share no component state.
    return (
      <TreeMenu
        key={`${path} ${at.x} ${at.y}`}
        connection={connection}
        target={target}
        isRoot={isRoot}
        spaceCodes={tree.store.getState().spaces.map(({ code }) => code)}
        at={at}
        anchorRef={anchorRef}
        onChoose={(next) => onChange(() => next)}
        onNewFolder={() => onNewFolder(path)}
        onOpenAccess={() => hint && onOpenAccess(path, hint)}
        onClose={close}
      />
    )
  }
  // Has to come before the lines that read overlay.target, as this kind is opened without one.
  if (overlay.kind === 'createSpace') {
    return <CreateSpaceDialog connection={connection} tree={tree} onClose={close} />
  }

  const { target } = overlay
  const { path, name, isFolder } = target
  const finish = (result: RelocationResult, message?: string) => {
    // A copy leaves its source where it is, so its row can keep the focus.
    if (result.mode === 'move') onLeaveRow(path)
    close()
    finishRelocation({ connection, tree, onMoved }, target, result, message)
  }
  // Builds the confirm handler for either kind of removal. The dialog is closed before the request
  // is sent and nothing here waits for the answer; the target stays available through the closure.
  const removeItem = (remove: typeof moveToTrash) => () => {
    onLeaveRow(path)
    close()
    void remove({ connection, tree, onMoved }, target)
  }

  switch (overlay.kind) {
    case 'move':
    case 'copy':
      return (
        <MoveToFolderModal
          connection={connection}
          target={target}
          intent={overlay.kind}
          spaces={destinationsOf(tree)}
          listings={tree.store.getState().listings}
          returnFocusRef={anchorRef}
          onComplete={finish}
          onClose={close}
        />
      )
    // A recovery is finished as a move from the trash path to the restored one, with its own
    // message. Choosing to move instead swaps this dialog for the move dialog on the same target,
    // without closing in between.
    case 'recover':
      return (
        <RecoverConfirmModal
          connection={connection}
          name={name}
          trashEntry={overlay.trashEntry}
          returnFocusRef={anchorRef}
          onRecovered={(restored) =>
            finish(
              { mode: 'move', sourcePath: path, destinationPath: restored },
              `Restored "${name}" to "${restored}"`,
            )
          }
          onMoveInstead={() => onChange(() => ({ kind: 'move', target }))}
          onClose={close}
        />
      )
    case 'trash':
      return (
        <ConfirmDialog
          title={`Move "${name}"${isFolder ? ' and everything inside it' : ''} to trash?`}
          confirmLabel="Move to trash"
          returnFocusRef={anchorRef}
          onConfirm={removeItem(moveToTrash)}
          onClose={close}
        >
          {null}
        </ConfirmDialog>
      )
    // Unlike the trash case, the title speaks of contents for files and folders alike.
    case 'purge':
      return (
        <ConfirmDialog
          title={`Permanently delete "${name}" and all of its contents?`}
          confirmLabel="Delete permanently"
          danger
          returnFocusRef={anchorRef}
          onConfirm={removeItem(deletePermanently)}
          onClose={close}
        >
          This cannot be undone.
        </ConfirmDialog>
      )
    case 'classify':
      return <ClassifyFolderDialog connection={connection} target={target} onClose={close} />
  }
}

/** Where things can be moved to: what only the search of the whole company shows is for reading. */
const destinationsOf = (tree: SpacesTree): DestinationSpace[] => [
  ...FILE_AREAS.map(({ path, label }) => ({ key: path, label })),
  ...tree.store
    .getState()
    .spaces.filter(({ accessSource }) => accessSource !== 'company_wide')
    .map(({ path, name }) => ({ key: path, label: name })),
]
